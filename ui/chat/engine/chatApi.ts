// The page's one chat engine: everything that the views and the session call. Each operation lives in the file of its
// job, and answers by the events of `emitter`.
import { emitter } from '#ui/chat/engine/emitter.ts'
import { groupParticipantsFetch } from '#ui/chat/engine/events/groups.ts'
import { eventHandlers, settingHandlers } from '#ui/chat/engine/events/handlers.ts'
import { messageSendSeen, sessionMarkRead } from '#ui/chat/engine/events/receipts.ts'
import { sessionUpdate } from '#ui/chat/engine/events/sessions.ts'
import {
  messagesFetch,
  messagesFetchMore,
  messagesFetchMoreForShared,
  messagesReadAhead,
} from '#ui/chat/engine/fetching/sessionPages.ts'
import {
  openThread,
  openThreadForMessage,
  repliedMessageFetch,
} from '#ui/chat/engine/fetching/singleMessages.ts'
import { threadMessagesFetch, threadMessagesFetchModified } from '#ui/chat/engine/fetching/threadPages.ts'
import { operations } from '#ui/chat/engine/operations.ts'
import {
  handleMessageFailed,
  isOnItsWay,
  messageDelete,
  messageDrop,
  messageEdit,
  messageSend,
  storeAndUpdateLastSessionMessage,
  storeMessage,
} from '#ui/chat/engine/outgoing.ts'
import { handleReply } from '#ui/chat/engine/replies.ts'
import { fetchMessage } from '#ui/chat/engine/senders.ts'
import type { ChatEventQueue } from '#ui/chat/engine/store/chatEventQueue.ts'
import {
  handleConnectionState,
  prepareSync,
  readStoredAhead,
  stopSync,
  syncSessions,
  triggerFullSync,
} from '#ui/chat/engine/sync/chatSync.ts'
import { isSyncing } from '#ui/chat/engine/sync/heldFrames.ts'
import { makeChatStateMachineTransition, type ChatSyncEvent } from '#ui/chat/engine/sync/syncMachine.ts'
import { forgetUnanswered } from '#ui/chat/engine/unanswered.ts'
import { store } from '#ui/state/store.ts'

export const ChatAPI = {
  emitter,
  ...operations,

  messageSend,
  /** The caller has set the status back to SENDING. */
  messageResend: messageSend,
  messageEdit,
  messageDelete,
  messageDrop,
  isOnItsWay,
  storeMessage,
  storeAndUpdateLastSessionMessage,
  handleMessageFailed,
  forgetUnanswered,
  messageSendSeen,
  sessionMarkRead,
  sessionUpdate,

  messagesReadAhead,
  messagesFetch,
  messagesFetchMore,
  messagesFetchMoreForShared,
  threadMessagesFetch,
  threadMessagesFetchModified,
  singleMessageFetch: fetchMessage,
  repliedMessageFetch,
  groupParticipantsFetch,
  openThread,
  openThreadForMessage,
  tryToOpenThread: (thread: { id?: string; session_id: string }): Promise<void> =>
    openThreadForMessage(thread.id ?? '', thread.session_id),

  readStoredAhead,
  prepareSync,
  syncSessions,
  triggerFullSync,
  makeChatStateMachineTransition(event: ChatSyncEvent): void {
    if (event === 'RESET') stopSync()
    makeChatStateMachineTransition(event)
  },

  // The session's routing hands over what the server sends by these.
  ...eventHandlers,
  ...settingHandlers,
  handleConnectionState,
  handleReply,
  get isSyncing(): boolean {
    return isSyncing()
  },
  get pendingChatEvents(): Pick<ChatEventQueue, 'enqueue'> {
    return store.state.chat.pendingChatEvents
  },
}
