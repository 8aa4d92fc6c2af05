// Notification toasts: what the main window asks for, and what a toast's own window reports.
import type { Subscribe, SubscribeTo, Unsubscribe } from '#host/types/members.ts'

export interface NotificationOptions {
  id?: string
  body?: string
  /** The picture as a data address. */
  icon?: string
  /** Milliseconds until the toast closes; without them it stays. */
  timeout?: number
}

export interface NotificationConfig {
  settingsTitle: string
  appName: string
  /** The brand's picture as a data address; the host adds it. */
  brandLogo: string
}

export interface NotificationData {
  id: string
  title: string
  body: string
  icon?: string
}

export interface NotificationRequests {
  showNotification(
    title: string,
    options: NotificationOptions,
    config: Omit<NotificationConfig, 'brandLogo'>,
  ): void
}

export interface NotificationNotices {
  closeNotification(notificationId: string): void
  sendNotificationClicked(notificationId: string): void
  sendCloseNotification(notificationId: string): void
  sendOpenAlertsPreferences(): void
}

export interface NotificationPushes {
  onOpenAlertsPreferences: []
  onNotificationData: [data: NotificationData, config: NotificationConfig]
}

/** Pushes that belong to one notification. */
export interface NotificationAnswers {
  onNotificationClicked: [notificationId: string]
}

export interface NotificationListeners {
  onNotificationClicked: SubscribeTo<NotificationAnswers['onNotificationClicked']>
  onOpenAlertsPreferences: Subscribe<NotificationPushes['onOpenAlertsPreferences']>
  removeOpenAlertsPreferencesListener: Unsubscribe
  onNotificationData: Subscribe<NotificationPushes['onNotificationData']>
}
