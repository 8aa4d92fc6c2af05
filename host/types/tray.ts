// The tray's menu, the unread badge, and the commands that the user gives in the tray.
import type { Subscribe } from '#host/types/members.ts'
import type { Contact, Thread } from '#host/types/people.ts'

export interface UnreadChatSession {
  type: 'chat' | 'group_chat'
  extension: string
  user_id: string
  session_id: string
  name: string
  unread: number
  muted?: boolean
}

export interface UnreadSmsSession {
  type: 'sms'
  id: string
  unread: number
  remote_number: string
  name: string | false
}

export interface TrayMenuInfo {
  userLoggedOut: boolean
  unreadChatSessions: UnreadChatSession[]
  unreadThreads: Thread[]
  unreadSmsSessions: UnreadSmsSession[]
  numberOfMissedCalls: number
  numberOfVoicemails: number
  numberOfMeetingInvites: number
  currentPresenceStatus: number
  currentUser: Contact
  isDndEnabled: boolean
  currentDuration: number
}

export interface TrayRequests {
  /** "#" and six hexadecimal digits; Windows only. */
  getAccentColor(): string
  /** The presence duration that the user chose. */
  sendDuration(duration: number): void
}

export interface TrayNotices {
  /** Fields that are left out keep their value. */
  updateTrayMenu(data?: Partial<TrayMenuInfo>): void
  /** `dataUrl` is the picture of the badge on Windows' taskbar. */
  updateNotificationCount(count: number, dataUrl?: string, nonMutedCount?: number): void
}

export interface TrayPushes {
  onAccentColorChanged: [color: string]
  onOpenDialerTab: [tab?: 'missed']
  onOpenChatTab: []
  onOpenSmsTab: []
  onOpenVoicemailTab: []
  onOpenMeetingList: []
  onOpenSession: [session: UnreadChatSession | UnreadSmsSession]
  onOpenThread: [thread: Thread]
  onMarkThreadsAsRead: []
  onOpenStatusForm: [status: number]
  onToggleDND: [currentUser: Contact]
}

export interface TrayListeners {
  onAccentColorChanged: Subscribe<TrayPushes['onAccentColorChanged']>
  onOpenDialerTab: Subscribe<TrayPushes['onOpenDialerTab']>
  onOpenChatTab: Subscribe<TrayPushes['onOpenChatTab']>
  onOpenSmsTab: Subscribe<TrayPushes['onOpenSmsTab']>
  onOpenVoicemailTab: Subscribe<TrayPushes['onOpenVoicemailTab']>
  onOpenMeetingList: Subscribe<TrayPushes['onOpenMeetingList']>
  onOpenSession: Subscribe<TrayPushes['onOpenSession']>
  onOpenThread: Subscribe<TrayPushes['onOpenThread']>
  onMarkThreadsAsRead: Subscribe<TrayPushes['onMarkThreadsAsRead']>
  onOpenStatusForm: Subscribe<TrayPushes['onOpenStatusForm']>
  onToggleDND: Subscribe<TrayPushes['onToggleDND']>
}
