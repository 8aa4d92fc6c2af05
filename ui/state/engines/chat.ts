// What the session needs of the chat engine and of the notifications.
import type { Message } from '#ui/chat/records/message.ts'
import type { ThreadRecord } from '#ui/chat/records/thread.ts'
import type { CallRecord, ParkedCallRecord } from '#ui/session/calls.wire.ts'
import type { CvpEvent } from '#ui/session/cvpEvent.ts'

/** An event of the chat server: its name and whatever the event brings. Times are 64-bit integers. */
export type ChatEvent = Record<string, unknown> & { event: string }

type TakeEvent = (event: ChatEvent) => unknown

/** Which operation of the chat engine takes which event; `handleUnsupportedEvent` takes those of no other. */
export type ChatEventHandler =
  | 'handleSessionCreated'
  | 'handleGroupMuted'
  | 'handleSessionsDeleted'
  | 'handleSessionPinned'
  | 'handleSessionUnpinned'
  | 'handleSessionTyping'
  | 'handleMessageCarbonCopy'
  | 'handleThreadMessageCarbonCopy'
  | 'handleMessageReceived'
  | 'handleThreadMessageReceived'
  | 'handleMessageSent'
  | 'handleMessageDelivered'
  | 'handleThreadMessageDelivered'
  | 'handleMessageDeliveredList'
  | 'handleThreadMessageDeliveredList'
  | 'handleMessageSeen'
  | 'handleThreadMessageSeen'
  | 'handleMessageCarbonSeen'
  | 'handleThreadMessageCarbonSeen'
  | 'handleGroupCreated'
  | 'handleThreadCreated'
  | 'handleThreadDeleted'
  | 'handleThreadMuted'
  | 'handleThreadUnmuted'
  | 'handleThreadRenamed'
  | 'handleGroupParticipantsJoined'
  | 'handleGroupAdded'
  | 'handleGroupParticipantLeft'
  | 'handleGroupParticipantKicked'
  | 'handleGroupRenamed'
  | 'handleGroupTransformedIntoShared'
  | 'handleGroupIconChanged'
  | 'handleMessagePinned'
  | 'handleMessageUnpinned'
  | 'handlePinnedMessageRemoved'
  | 'handleChatMessagesDeleted'
  | 'handleThreadMessagesDeleted'
  | 'handleAdminAssigned'
  | 'handleMessageReaction'
  | 'handleThreadMessageReaction'
  | 'handleChatMessageEdited'
  | 'handleUnsupportedEvent'

export interface ChatEngine extends Record<ChatEventHandler, TakeEvent> {
  /** Asks for a chat with that user; the session comes with an event. */
  sessionCreate(userId: string): void
  handleSessionMarkedUnread(sessionId: unknown): unknown
  setFeatureFlags(flags: unknown): unknown
  setFeatureFlag(event: ChatEvent): unknown
  setChatConfig(config: unknown): unknown
  /** Takes the reply to any chat action, refusals included. Times in its lists may be texts of their digits. */
  handleReply(reply: Record<string, unknown> & { action: string }): unknown
  /** While this is true, events wait in `pendingChatEvents`. */
  readonly isSyncing: boolean
  readonly pendingChatEvents: { push(event: CvpEvent): unknown }
  makeChatStateMachineTransition(event: 'RESET'): void
  messageSendSeen(message: Message, sessionRead: boolean, threadId: string): unknown
  /** Opens the thread panel. */
  tryToOpenThread(thread: ThreadRecord): unknown
  /** The thread in the thread panel. */
  readonly selectedThread: { id: string } | null
  clearSelectedThreadUnreadCount(): void
  decrementTotalThreadUnreadCount(count: number): void
  /** Forgets the thread panel and the drafts in it. */
  clearThreads(): void
}

/** The chat engine's hold on the user's message store, which the page has before the rest of the engine. */
export interface ChatDatabase {
  /** Opens the user's file; resolves when `DatabaseServiceFactory` gives its service. */
  initDatabase(fileName: string): Promise<void>
  disconnectDatabase(): void
}

export interface Notifications {
  requestPermission(): unknown
  notifyCallFailed(reason: string): void
  notifyCallRinging(call: Pick<CallRecord, 'uid' | 'connectedNum' | 'connectedName'>): void
  notifyCallParked(call: ParkedCallRecord): void
  closeNotification(id: string): void
  /** Somebody has just signed in on the desktop. */
  notifyPresence(extension: string): void
  notifyUpdateDownloaded(): void
  notifyUpdateInstalled(): void
  /** 0 clears the badge and stops the tray icon from flashing. */
  updateNotificationCount(count: number, nonMutedCount?: number): void
}
