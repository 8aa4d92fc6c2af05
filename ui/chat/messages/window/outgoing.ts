// Puts the user's messages on their way. From here on they need no view: the user may switch to another chat at once.
import { reactive, watch } from 'vue'
import type { Place } from '#ui/chat/composer/drafts.ts'
import { MessageFetchActionIds } from '#ui/chat/engine/actionIds.ts'
import { ChatAPI } from '#ui/chat/engine/chatApi.ts'
import { ThreadEventsInternal } from '#ui/chat/engine/emitter.ts'
import { holdFile, uploadAndSend } from '#ui/chat/files/transfers.ts'
import { MessageStatus, nowTimestamp, type Message } from '#ui/chat/records/message.ts'
import { constructFileMessage } from '#ui/chat/records/messageFactory.ts'
import { acceptedFiles } from '#ui/files/uploadLimits.ts'
import { store } from '#ui/state/store.ts'

/** Makes the message reactive, so that views show its changes. */
export const watched = (message: Message): Message => reactive<object>(message) as typeof message

/** Makes a message for each file that may be sent. */
export function fileMessages(
  files: readonly File[],
  type: string,
  replyMsgId: string | null,
  place: Place,
): Message[] {
  const { user_id: userId } = store.state.currentUser
  return acceptedFiles(files).map((file, at) => {
    const message = constructFileMessage(file, type, replyMsgId, place.session_id, userId, place.thread_id)
    // The messages are made in the same millisecond, and need different times to keep their order.
    message.timestamp += BigInt(at)
    message.animate = true
    holdFile(message)
    return watched(message)
  })
}

/** Prepares a message that is sent again, or has waited: it is the newest now, and has its full time to arrive. */
export function renew(message: Message): void {
  message.status = MessageStatus.SENDING
  message.timestamp = nowTimestamp()
}

export function dispatchMessage(given: Message): void {
  const message = watched(given)
  const { id: msg_id, session_id, thread_id: threadId, file } = message
  if (file && !file.id) {
    void ChatAPI.storeAndUpdateLastSessionMessage(message)
    void uploadAndSend(message)
  } else {
    message.restartTimer()
    void ChatAPI.messageSend(message)
    // A message that gives up waiting only changes its own status, so the engine is told to store it.
    const storeFailure = (status: string) =>
      status === MessageStatus.FAILED && ChatAPI.handleMessageFailed({ msg_id, session_id })
    watch(() => message.status, storeFailure, { once: true })
  }
  if (threadId)
    ChatAPI.emitter.emit(ThreadEventsInternal.MESSAGE_SENT, {
      messages: [message],
      threadId,
      actionId: MessageFetchActionIds.CHAT,
    })
}
