// What the user writes in a chat or a thread: sending, sending again, editing, and what of it the window shows.
import { computed } from 'vue'
import type { Place } from '#ui/chat/composer/drafts.ts'
import { MSG_COUNT } from '#ui/chat/engine/actionIds.ts'
import { ChatAPI } from '#ui/chat/engine/chatApi.ts'
import { database } from '#ui/chat/engine/chatDatabase.ts'
import { isSettled } from '#ui/chat/messages/messageRules.ts'
import { dispatchMessage, fileMessages, renew, watched } from '#ui/chat/messages/window/outgoing.ts'
import type { MessageWindow } from '#ui/chat/messages/window/useMessageWindow.ts'
import { MessageType, type Message } from '#ui/chat/records/message.ts'
import { dispatch, store } from '#ui/state/store.ts'
import { measurePicture } from '#ui/widgets/files/fileCard.ts'

/** @param deliver takes the messages in place of the engine, for example those of a thread that doesn't exist yet */
export function useWriting(shown: MessageWindow, place: () => Place, deliver = dispatchMessage) {
  const { messages, belongs } = shown
  const find = (id: string) => messages.value.findLast((message) => message.id === id)

  /** Sends a message of the user, for the first time or again. */
  function send(message: Message): void {
    deliver(watched(message))
    if (!belongs(message)) return
    if (!shown.allMessagesAfterLoaded.value) shown.resetToLatest()
    shown.append(message)
    shown.numOfNew.value = 0
    shown.scrollToBottom()
  }

  async function sendFiles(
    files: readonly File[],
    replyMsgId: string | null,
    type: string = MessageType.FILE,
  ): Promise<void> {
    const made = fileMessages(files, type, replyMsgId, place())
    await Promise.all(made.map(async ({ file }) => file && measurePicture(file)))
    made.forEach(send)
  }

  function resend(id: string): void {
    const message = find(id)
    if (!message) return
    renew(message)
    if (belongs(message)) messages.value = messages.value.filter((other) => other !== message)
    send(message)
  }

  /**
   * Edits a message. One that the server never got is sent with its new text, whether it has failed or waits for its
   * thread.
   */
  function edit(edited: Message): void {
    const message = find(edited.id)
    if (!message || isSettled(message) || ChatAPI.isOnItsWay(edited.id)) {
      ChatAPI.messageEdit(edited)
      return
    }
    const { type, content, payload } = edited
    Object.assign(message, { type, content, payload })
    resend(message.id)
  }

  async function removeLocally({ sessionId, msgId }: { sessionId: string; msgId: string }): Promise<void> {
    messages.value = messages.value.filter(({ id }) => id !== msgId)
    const newest = await database().get(sessionId, MSG_COUNT)
    await dispatch('chat/updateLastMessageIfDeleted', { sessionId, msgIds: [msgId], messages: newest })
  }

  shown.bus.on('cmd_message_resend', resend)
  shown.bus.on('message-deleted-locally', (deleted) => void removeLocally(deleted))

  return {
    /** The message that ArrowUp in an empty composer edits. */
    lastMessage: computed(() => {
      const last = messages.value.at(-1)
      return last && belongs(last) && last.from === store.state.currentUser.user_id && !last.deleted
        ? last
        : null
    }),
    /** For `v-on` on the `ChatMessageBox`. */
    composerEvents: {
      'send-message': send,
      'edit-message': edit,
      'cmd-start-files-upload': sendFiles,
      'cmd-start-voice-upload': (file: File, replyMsgId: string | null) =>
        sendFiles([file], replyMsgId, MessageType.VOICE),
      'cmd-jump-to-msg': shown.goTo,
      'cmd-scroll-to-bottom': shown.scrollToBottom,
    },
    sendFiles,
  }
}
