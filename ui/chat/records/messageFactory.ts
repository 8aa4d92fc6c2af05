// Makes messages from the records of the wire, the local store and the composer.
import { v1 as timeBasedUuid } from 'uuid'
import {
  Message,
  MessagePayload,
  MessageReply,
  MessageReplyPayload,
  MessageStatus,
  MessageType,
  nowTimestamp,
  type MessageRecord,
} from '#ui/chat/records/message.ts'
import { getFileType, type FileRecord } from '#ui/files/records/fileRecord.ts'

export const MessageFactory = {
  /** A record without an id is a new message. */
  createMessage(given: Omit<MessageRecord, 'id'> & { id?: string }): Message {
    const { subtype } = given
    const type = subtype === MessageType.VOICE || subtype === MessageType.MENTION ? subtype : given.type
    const record = { ...given, id: given.id ?? timeBasedUuid(), type }
    if (record.payload)
      return record.reply_msg_id ? new MessageReplyPayload(record) : new MessagePayload(record)
    return record.reply_msg_id ? new MessageReply(record) : new Message(record)
  },
}

/** An outgoing file or voice message whose file is still local. */
export function constructFileMessage(
  file: File,
  msgType: string,
  replyMsgId: string | null | undefined,
  sessionId: string,
  currentUserId: string,
  threadId = '',
): Message {
  const content: FileRecord = {
    id: null,
    name: file.name,
    size: file.size,
    type: getFileType(file),
    dimensions: null,
    thumbnail: null,
    thumb_size: null,
    thumb_dim: null,
    content: file,
  }
  return MessageFactory.createMessage({
    session_id: sessionId,
    type: msgType,
    body: { from: currentUserId, status: MessageStatus.SENDING, deleted: false, content },
    timestamp: nowTimestamp(),
    reply_msg_id: replyMsgId,
    thread_id: threadId,
  })
}
