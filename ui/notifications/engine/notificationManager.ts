// Every notification of the main window is raised here. This says what each shows; whether to raise it is the caller's.
import { getReactionUnicode } from '#ui/chat/records/reactions.ts'
import {
  notifyChatMessage,
  notifyMessageReaction,
  notifyThreadMessage,
} from '#ui/notifications/engine/chatNotifications.ts'
import { closeNotification } from '#ui/notifications/engine/customNotification.ts'
import { phoneNotifications } from '#ui/notifications/engine/phoneNotifications.ts'
import { workNotifications } from '#ui/notifications/engine/workNotifications.ts'

export const NotificationManager = {
  async requestPermission(): Promise<void> {
    if (!('Notification' in globalThis) || Notification.permission !== 'default') return
    // Firefox asks the user only right after a press, and a sign-in may take long, or come by itself.
    if (!navigator.userActivation.isActive)
      await new Promise((resolve) =>
        document.addEventListener('click', resolve, { capture: true, once: true }),
      )
    await Notification.requestPermission()
  },
  closeNotification,
  getReactionUnicode,
  notifyChatMessage,
  notifyMessageReaction,
  notifyThreadMessage,
  ...phoneNotifications,
  ...workNotifications,
}
