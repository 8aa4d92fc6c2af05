// Adds the notifications and the badge to the page.
import { onEnd } from '#ui/foundation/endings.ts'
import { updateNotificationCount } from '#ui/notifications/engine/badge.ts'
import { closeNotificationsAtEnd } from '#ui/notifications/engine/customNotification.ts'
import { NotificationManager } from '#ui/notifications/engine/notificationManager.ts'
import { shouldReconnect } from '#ui/session/identity/reconnect.ts'
import { registerEngine } from '#ui/state/engines/engines.ts'

registerEngine('notifications', { ...NotificationManager, updateNotificationCount })
onEnd('link', () => closeNotificationsAtEnd(shouldReconnect() ? 'link' : 'user'))
