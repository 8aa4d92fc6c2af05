// What the session needs of the chat engine and of the notifications.
import type { ReactionEvent } from '#ui/chat/chatEvents.wire.ts'
import type { ThreadNotice } from '#ui/chat/engine/emitter.ts'
import type { Message } from '#ui/chat/records/message.ts'
import type { ChatAPI } from '#ui/chat/engine/chatApi.ts'
import type { eventHandlers } from '#ui/chat/engine/events/handlers.ts'
import type { CallRecord, ParkedCallRecord } from '#ui/session/calls.wire.ts'

/** An event of the chat server: its name and whatever the event brings. Times are 64-bit integers. */
export type ChatEvent = Record<string, unknown> & { event: string }

/** The operations of the chat engine that take an event as it comes. */
export type ChatEventHandler = keyof typeof eventHandlers

export type ChatEngine = typeof ChatAPI

/** The chat engine's hold on the user's message store, which the page has before the rest of the engine. */
export interface ChatDatabase {
  /** Opens the user's file; resolves when `DatabaseServiceFactory` gives its service. */
  initDatabase(fileName: string): Promise<void>
  disconnectDatabase(): void
}

export interface Notifications {
  requestPermission(): unknown
  notifyChatMessage(message: Message): unknown
  notifyMessageReaction(message: Message, event: ReactionEvent): unknown
  notifyThreadMessage(notice: ThreadNotice): unknown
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
