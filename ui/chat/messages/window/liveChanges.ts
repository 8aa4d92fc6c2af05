// Keeps the messages of a window up to date with what the engine reports: statuses, edits, deletions, reactions, and
// threads.
import type { ShallowRef } from 'vue'
import type { Place } from '#ui/chat/composer/drafts.ts'
import { MessageFetchActionIds } from '#ui/chat/engine/actionIds.ts'
import { ThreadEventsInternal as Threads } from '#ui/chat/engine/emitter.ts'
import { onChatEvent } from '#ui/chat/engine/useChatEvents.ts'
import { rejoinUpload } from '#ui/chat/files/transfers.ts'
import { markSeenUpTo, movedDown, withPreview } from '#ui/chat/messages/window/ordering.ts'
import { watched } from '#ui/chat/messages/window/outgoing.ts'
import { MessageStatus, type Message } from '#ui/chat/records/message.ts'
import { applyReaction } from '#ui/chat/records/reactions.ts'
import { store } from '#ui/state/store.ts'

export function useLiveChanges(messages: ShallowRef<readonly Message[]>, place: () => Place): void {
  const isOwn = ({ from }: Message) => from === store.state.currentUser.user_id

  function change(id: string, apply: (message: Message) => unknown): void {
    const message = messages.value.findLast((shown) => shown.id === id)
    if (message) apply(message)
  }

  const deliver = (id: string) => change(id, (message) => message.advanceStatus(MessageStatus.DELIVERED))

  onChatEvent('chat_message_update_status', ({ id, status, timestamp, isLocalSeen = false }) => {
    if (status === MessageStatus.SEEN)
      markSeenUpTo(messages.value, id, (message) => isOwn(message) !== isLocalSeen)
    else
      change(id, (message) => {
        message.advanceStatus(status)
        if (!timestamp) return
        message.timestamp = timestamp
        messages.value = movedDown(messages.value, message)
      })
  })
  onChatEvent(Threads.MESSAGE_DELIVERED, ({ msg_id }) => deliver(msg_id))
  onChatEvent(Threads.MESSAGE_LIST_DELIVERED, ({ msg_ids }) => msg_ids.forEach(deliver))
  onChatEvent(Threads.MESSAGE_SEEN, ({ msg_id }) => markSeenUpTo(messages.value, msg_id, isOwn))
  onChatEvent('chat_message_update_info', ({ id, messageInfo }) =>
    change(id, (message) => (message.messageInfo = messageInfo)),
  )
  onChatEvent('chat_message_edited', ({ id, body, editedTimestamp, type }) =>
    change(id, (message) => Object.assign(message, { content: body, editedTimestamp, edited: true, type })),
  )
  onChatEvent('chat_message_reaction_update', (update) =>
    change(update.id, (message) => {
      message.reaction_info =
        'reaction_delta' in update
          ? applyReaction(message.reaction_info, update.reaction_delta)
          : update.reaction_info
    }),
  )
  onChatEvent('chat_messages_deleted', ({ sessionId, msgIds }) => {
    if (sessionId !== place().session_id) return
    for (const id of msgIds) change(id, (message) => message.markDeleted())
  })

  // A thread's own window holds no roots, so these find nothing to change in it.
  const showPreview = (reply?: Message) =>
    reply && (messages.value = withPreview(messages.value, watched(reply)))
  onChatEvent(Threads.MESSAGE_RECEIVED, ({ message }) => showPreview(message))
  onChatEvent(Threads.CARBON_COPY, showPreview)
  onChatEvent(Threads.MESSAGE_SENT, ({ messages: sent }) => showPreview(sent.at(-1)))
  onChatEvent(Threads.MESSAGE_DROPPED, (id, newest) => {
    const left = messages.value.filter((message) => message.id !== id)
    if (left.length === messages.value.length) return
    messages.value = left
    if (newest) rejoinUpload(newest)
    showPreview(newest)
  })
  // A page waits only a while for the newest reply of each thread, which may then come later than the page. A still
  // newer one may have come meanwhile.
  onChatEvent(Threads.MESSAGES_FETCHED, ({ messages: [reply], threadId, actionId }) => {
    const isForPage = actionId.startsWith(MessageFetchActionIds.FETCH_FOR_CACHE)
    if (isForPage && !messages.value.some(({ thread_id }) => thread_id === threadId)) showPreview(reply)
  })
  onChatEvent(Threads.CREATED, ({ id }) => change(id, (root) => (root.thread_root = true)))
  onChatEvent(Threads.DELETED, ({ thread_id }) =>
    change(thread_id, (root) => {
      root.thread_root = false
      messages.value = messages.value.filter((message) => message.thread_id !== thread_id)
    }),
  )
}
