// The contract of the small pop-up windows: meeting invitation, presence menu, About and end-user agreement.
import type { DesktopAppInfo, Platform } from '#host/types/app.ts'
import type { Subscribe, Unsubscribe } from '#host/types/members.ts'
import type { AboutRequestPayload } from '#host/types/windows.ts'

/** The texts of an invitation; `windowId` is the number of the meeting. */
export interface MeetingInviteData {
  title: string
  question: string
  confirmationText: string
  cancelText: string
  windowId: string
}

export interface CustomWindowPresenceData {
  durationTitle: string
  duration: { value: number; text: string }[]
  presenceStatus: number
  statusTitle: string
  statusData: { value: number; text: string; imgPath: string }[]
  messageTitle: string
  currentPresenceStatus?: number
  currentDuration?: number
  appTheme?: string
}

export interface PresenceStatusData extends MeetingInviteData {
  presenceData: CustomWindowPresenceData
}

export interface EulaWindowData {
  appName: string
  /** The agreement as HTML. */
  content: string
  titleText: string
  subtitleText: string
  acceptText: string
  declineText: string
  scrollHintText: string
}

export interface AboutData extends AboutRequestPayload {
  desktopAppInfo: DesktopAppInfo
  /** The program's icon as a data address. */
  logoDataUrl: string
}

export interface CustomWindowNotices {
  sendMeetingInviteResponse(response: boolean, meetingNumber: string): void
  sendPresenceStatusResponse(
    id: string,
    response: boolean,
    duration?: number,
    presenceStatus?: number,
    customStatus?: number,
    message?: string,
  ): void
  sendEulaResponse(accepted: boolean): void
}

export interface CustomWindowPushes {
  onMeetingInviteData: [data: MeetingInviteData]
  onPresenceStatusData: [data: PresenceStatusData]
  onEulaData: [data: EulaWindowData]
  onAboutData: [data: AboutData]
  onThemeChanged: [theme: string]
  onLanguageChanged: [language: string]
}

interface CustomWindowListeners {
  onMeetingInviteData: Subscribe<CustomWindowPushes['onMeetingInviteData']>
  onPresenceStatusData: Subscribe<CustomWindowPushes['onPresenceStatusData']>
  onEulaData: Subscribe<CustomWindowPushes['onEulaData']>
  /** Keeps one listener; data that came before it is handed over at once. */
  onAboutData: Subscribe<CustomWindowPushes['onAboutData']>
  /** Ends About data for this page for good. */
  offAboutData: Unsubscribe
  onThemeChanged: Subscribe<CustomWindowPushes['onThemeChanged']>
  offThemeChanged: Unsubscribe
  onLanguageChanged: Subscribe<CustomWindowPushes['onLanguageChanged']>
  offLanguageChanged: Unsubscribe
}

/** The object that the pop-up pages find as `window.customWindowAPI`. */
export interface CustomWindowAPI extends CustomWindowNotices, CustomWindowListeners {
  platform: Platform
}

declare global {
  interface Window {
    readonly customWindowAPI?: CustomWindowAPI
  }
}
