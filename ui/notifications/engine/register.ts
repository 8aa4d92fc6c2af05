// Adds the notifications and the badge to the page.
import { updateNotificationCount } from '#ui/notifications/engine/badge.ts'
import { NotificationManager } from '#ui/notifications/engine/notificationManager.ts'
import { registerEngine } from '#ui/state/engines/engines.ts'

registerEngine('notifications', { ...NotificationManager, updateNotificationCount })
