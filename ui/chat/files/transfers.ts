// The uploads and downloads of chat messages. They belong to no row and to no view: those only show them.
import { until } from '@vueuse/core'
import { reactive } from 'vue'
import { ChatAPI } from '#ui/chat/engine/chatApi.ts'
import { MessageStatus, type Message } from '#ui/chat/records/message.ts'
import { FileSharingModule, transferOf } from '#ui/files/fileSharing.ts'
import { decodeFile, type FileRecord } from '#ui/files/records/fileRecord.ts'
import { ErrorCode, showTransferError, TransferFailure } from '#ui/files/transferFailure.ts'
import { hasTexts } from '#ui/foundation/checks.ts'
import { onEnd } from '#ui/foundation/endings.ts'
import { store } from '#ui/state/store.ts'
import { DatabaseServiceFactory } from '#ui/storage/databaseServiceFactory.ts'

/**
 * The records of the files that this page sends, by message id. The local store can't hold a file's bytes, and only what
 * stands here is ever uploaded: a received record can't make its reader send anything.
 */
const outgoing = new Map<string, FileRecord>()
onEnd('user', () => outgoing.clear())

/** Keeps the file of a message that the user has just made, until it is uploaded. */
export function holdFile({ id, file }: Message): void {
  if (file) outgoing.set(id, reactive(Object.assign(file, { uploading: true })))
}

export function dropFile(messageId: string): void {
  FileSharingModule.cancel(messageId)
  outgoing.delete(messageId)
}

/** A message that was read from the store follows its running upload; one whose upload never ended has failed. */
export function rejoinUpload(message: Message): void {
  if (!message.file || message.file.id) return
  const held = outgoing.get(message.id)
  if (held) message.content = held
  if (!held?.id && !held?.uploading && !message.status) message.status = MessageStatus.FAILED
}

/** Uploads the file of a held message and then sends it; a failure marks it failed. */
export async function uploadAndSend(message: Message): Promise<void> {
  if (transferOf(message.id)) return
  const file = outgoing.get(message.id)
  const { user_id } = store.state.currentUser
  try {
    if (!file) throw new TransferFailure(ErrorCode.READ_ERROR)
    file.uploading = true
    const stored = decodeFile(await FileSharingModule.upload(file, message.id))
    if (!hasTexts(stored, 'id', 'name')) throw new TransferFailure(ErrorCode.CONNECTION_ERROR)
    // The record is changed in place, since every view's copy of the message shares it.
    delete file.content
    delete file.uploading
    message.content = Object.assign(file, stored)
  } catch (error) {
    if (file) file.uploading = false
    message.status = MessageStatus.FAILED
    // A message that was deleted meanwhile is gone from the store, too. At a session's end the store is closed, and the
    // next session sees for itself that the upload never ended.
    if (outgoing.get(message.id) === file && DatabaseServiceFactory.dbName)
      void ChatAPI.handleMessageFailed({ msg_id: message.id, session_id: message.session_id })
    showTransferError('chat.upload-failed', error)
    return
  }
  // An upload needs no link, but its message does.
  await until(() => store.state.currentUser.user_id === user_id).toBe(true)
  if (outgoing.get(message.id) === file) void ChatAPI.messageResend(message)
}
