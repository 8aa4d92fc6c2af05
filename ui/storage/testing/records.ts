// Short ways to the records that tests store.
import { ChatSession, type ChatSessionRecord } from '#ui/chat/records/chatSession.ts'
import {
  Message,
  MessageStatus,
  MessageType,
  type MessageBody,
  type MessageRecord,
} from '#ui/chat/records/message.ts'
import { Thread, type ThreadRecord } from '#ui/chat/records/thread.ts'

/** A time of a real message: 19 digits. */
export const at = (second: number): bigint => 1_700_000_000_000_000_000n + BigInt(second) * 1_000_000_000n

/** A text message of the session "s", sent at second 0, that the other side has seen. */
export function message(
  id: string,
  { body, ...fields }: Partial<Omit<MessageRecord, 'body'>> & { body?: MessageBody | string } = {},
): Message & Pick<MessageRecord, 'reply_msg_id'> {
  const record = {
    id,
    session_id: 's',
    type: MessageType.TEXT,
    timestamp: at(0),
    ...fields,
    body: {
      from: 'anna',
      status: MessageStatus.SEEN,
      ...(typeof body === 'object' ? body : { content: body ?? `text of ${id}` }),
    },
  }
  return Object.assign(new Message(record), { reply_msg_id: fields.reply_msg_id })
}

/** A file message of that name. */
export const file = (id: string, name: string, fields: Partial<Omit<MessageRecord, 'body'>> = {}) =>
  message(id, { ...fields, type: MessageType.FILE, body: { content: { id: `f-${id}`, name, size: 5 } } })

export const thread = (id: string, fields: Partial<ThreadRecord> = {}) =>
  new Thread({ id, session_id: 's', name: `about ${id}`, origin: 'anna', muted: false, ...fields })

export const session = (id: string, fields: ChatSessionRecord = {}) =>
  new ChatSession({ id, type: 'chat', remote: 'anna', ...fields })
