// What the session needs of the chat engine and of the notifications.
import type { ChatAPI } from '#ui/chat/engine/chatApi.ts'
import type { eventHandlers } from '#ui/chat/engine/events/handlers.ts'
import type { updateNotificationCount } from '#ui/notifications/engine/badge.ts'
import type { NotificationManager } from '#ui/notifications/engine/notificationManager.ts'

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

/** Nobody here waits for a notification. */
type Raising<Operations> = {
  [Name in keyof Operations]: Operations[Name] extends (...given: infer Given) => unknown
    ? (...given: Given) => unknown
    : never
}

export type Notifications = Raising<
  typeof NotificationManager & { updateNotificationCount: typeof updateNotificationCount }
>
