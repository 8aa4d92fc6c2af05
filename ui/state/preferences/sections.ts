// The plain sections of the preferences: their fields, what a new user has, how they are read and written.
import { textOrEmpty } from '#ui/foundation/checks.ts'
import { readBoolean, readNumber, readRecord, writeRecord } from '#ui/state/preferences/storedRecord.ts'

export interface AlertPreferences {
  /** A system notification for a ringing call. */
  callNotification: boolean
  /** A notification when a colleague signs in. */
  signedInNotification: boolean
  messageNotification: boolean
  focusOnIncomingCall: boolean
}

export const alertDefaults = (): AlertPreferences => ({
  callNotification: true,
  signedInNotification: false,
  messageNotification: true,
  focusOnIncomingCall: false,
})

export function loadAlerts(): AlertPreferences {
  const saved = readRecord('preferences-alerts-')
  if (!saved) return alertDefaults()
  return {
    callNotification: readBoolean(saved.call_notification, false),
    signedInNotification: readBoolean(saved.signed_in_notification, false),
    messageNotification: readBoolean(saved.message_notification, false),
    focusOnIncomingCall: readBoolean(saved.focus_on_incoming_call, false),
  }
}

export function saveAlerts(alerts: AlertPreferences): void {
  writeRecord('preferences-alerts-', {
    call_notification: alerts.callNotification,
    signed_in_notification: alerts.signedInNotification,
    message_notification: alerts.messageNotification,
    focus_on_incoming_call: alerts.focusOnIncomingCall,
  })
}

export interface MeetingPreferences {
  /** Posts the link into the chat from which a meeting was made. */
  showMeetingJoinLink: boolean
  turnOffMeetingCamera: boolean
  muteMeetingMicrophone: boolean
  noiseSuppression: boolean
  soundNotificationRaiseHand: boolean
  /** Hides the participants' strip while a screen is shared. */
  hideCarouselOnScreenSharingPreference: boolean
  scheduledMeetingNotification: boolean
  scheduledMeetingNotificationMinutes: number
  remindRecordOnJoin: boolean
  mirrorMyVideo: boolean
  /** Empty for the host's own folder. */
  meetingRecordingsFolderPath: string
  fullscreenOnJoin: boolean
}

export const meetingDefaults = (): MeetingPreferences => ({
  showMeetingJoinLink: true,
  turnOffMeetingCamera: true,
  muteMeetingMicrophone: true,
  noiseSuppression: true,
  soundNotificationRaiseHand: true,
  hideCarouselOnScreenSharingPreference: true,
  scheduledMeetingNotification: true,
  scheduledMeetingNotificationMinutes: 1,
  remindRecordOnJoin: false,
  mirrorMyVideo: true,
  meetingRecordingsFolderPath: '',
  fullscreenOnJoin: false,
})

export const MIN_SCHEDULED_MEETING_MINUTES = 1
export const MAX_SCHEDULED_MEETING_MINUTES = 99

/** Records of earlier versions lack fields; they don't all fall back to what a new user has. */
export function loadMeeting(): MeetingPreferences {
  const saved = readRecord('preferences-meeting-')
  if (!saved) return meetingDefaults()
  const minutes = { min: MIN_SCHEDULED_MEETING_MINUTES, max: MAX_SCHEDULED_MEETING_MINUTES, initial: 1 }
  return {
    showMeetingJoinLink: readBoolean(saved.showMeetingJoinLink, false),
    turnOffMeetingCamera: readBoolean(saved.turnOffMeetingCamera, true),
    muteMeetingMicrophone: readBoolean(saved.muteMeetingMicrophone, true),
    noiseSuppression: readBoolean(saved.noiseSuppression, false),
    soundNotificationRaiseHand: readBoolean(saved.soundNotificationRaiseHand, false),
    hideCarouselOnScreenSharingPreference: readBoolean(saved.hideCarouselOnScreenSharingPreference, true),
    scheduledMeetingNotification: readBoolean(saved.scheduledMeetingNotification, false),
    scheduledMeetingNotificationMinutes: readNumber(saved.scheduledMeetingNotificationMinutes, minutes),
    remindRecordOnJoin: readBoolean(saved.remindRecordOnJoin, false),
    mirrorMyVideo: readBoolean(saved.mirrorMyVideo, false),
    meetingRecordingsFolderPath: textOrEmpty(saved.meetingRecordingsFolderPath),
    fullscreenOnJoin: readBoolean(saved.fullscreenOnJoin, false),
  }
}

export interface ChatPreferences {
  includeThreadsInTotalUnreadCount: boolean
  /** Empty for the host's own folder. */
  chatDownloadFolderPath: string
  fontSizeScale: number
}

export const CHAT_FONT_SCALE_MIN = 0.85
export const CHAT_FONT_SCALE_MAX = 2
export const CHAT_FONT_SCALE_DEFAULT = 1
export const CHAT_FONT_SCALE_STEP = 0.05
export const CHAT_FONT_SCALE_CSS_VAR = '--chat-font-scale'

/** The scale that a value stands for, within the limits. */
export function clampChatFontScale(value: unknown): number {
  return readNumber(value, {
    min: CHAT_FONT_SCALE_MIN,
    max: CHAT_FONT_SCALE_MAX,
    initial: CHAT_FONT_SCALE_DEFAULT,
  })
}

export const chatDefaults = (): ChatPreferences => ({
  includeThreadsInTotalUnreadCount: false,
  chatDownloadFolderPath: '',
  fontSizeScale: CHAT_FONT_SCALE_DEFAULT,
})

export function loadChat(): ChatPreferences {
  const saved = readRecord('preferences-chat-') ?? {}
  return {
    includeThreadsInTotalUnreadCount: readBoolean(saved.includeThreadsInTotalUnreadCount, false),
    chatDownloadFolderPath: textOrEmpty(saved.chatDownloadFolderPath),
    fontSizeScale: clampChatFontScale(saved.fontSizeScale),
  }
}

export interface OtherPreferences {
  /** Opens pictures, videos and PDF files in the program itself. */
  mediaPreviewEnabled: boolean
}

export const otherDefaults = (): OtherPreferences => ({ mediaPreviewEnabled: true })

export function loadOther(): OtherPreferences {
  return { mediaPreviewEnabled: readBoolean(readRecord('preferences-other-')?.mediaPreviewEnabled, true) }
}
