// The preferences of a user. A line is all that a new one takes: the state has it, a sign-in loads it, and whoever sets
// it (`usePreferences`, or the action `set…`) has saved it. A name stands only once, whatever the section.
import { ContactAction } from '#ui/foundation/values/contactAction.ts'
import { RingtoneType } from '#ui/foundation/values/ringtone.ts'
import { callPopupTrigger } from '#ui/state/preferences/callPopup.ts'
import { amount, choice, flag, text, type Kind } from '#ui/state/preferences/kinds.ts'

export const table = {
  phone: {
    /** Asks before a number that comes from a browser or another program is dialled. */
    confirmNumber: flag(false),
    callWaitingBeep: flag(true),
    showFloatingCallBar: flag(true),
    useDeskphone: flag(true),
    useSoftphone: flag(true),
    ringtoneType: choice(RingtoneType, RingtoneType.DEFAULT),
  },
  audio: {
    /** Device ids; empty for the system's own choice. */
    inputDevice: text({ savedAs: 'input_device_id' }),
    outputDevice: text({ savedAs: 'output_device_id' }),
    ringingDevice: text({ savedAs: 'ringing_device_id' }),
    ringVolume: amount(1, { min: 0, max: 1, savedAs: 'ring_volume' }),
    /** The headset's product name. */
    headsetDevice: text({ savedAs: 'headset_device' }),
    /** The headset's buttons and lights follow the calls. */
    headsetIntegrationEnabled: flag(false, { savedAs: 'headset_integration_enabled' }),
  },
  alerts: {
    /** A system notification for a ringing call. */
    callNotification: flag(true, { savedAs: 'call_notification', inOldRecords: false }),
    /** A notification when a colleague signs in. */
    signedInNotification: flag(false, { savedAs: 'signed_in_notification' }),
    messageNotification: flag(true, { savedAs: 'message_notification', inOldRecords: false }),
    focusOnIncomingCall: flag(false, { savedAs: 'focus_on_incoming_call' }),
  },
  callPopup: {
    callStarted: callPopupTrigger,
    callAnswered: callPopupTrigger,
    callFinished: callPopupTrigger,
  },
  meeting: {
    /** Posts the link into the chat from which a meeting was made. */
    showMeetingJoinLink: flag(true, { inOldRecords: false }),
    turnOffMeetingCamera: flag(true),
    muteMeetingMicrophone: flag(true),
    noiseSuppression: flag(true, { inOldRecords: false }),
    soundNotificationRaiseHand: flag(true, { inOldRecords: false }),
    /** Hides the participants' strip while a screen is shared. */
    hideCarouselOnScreenSharingPreference: flag(true),
    scheduledMeetingNotification: flag(true, { inOldRecords: false }),
    scheduledMeetingNotificationMinutes: amount(1, { min: 1, max: 99 }),
    remindRecordOnJoin: flag(false),
    mirrorMyVideo: flag(true, { inOldRecords: false }),
    /** Empty for the host's own folder. */
    meetingRecordingsFolderPath: text(),
    fullscreenOnJoin: flag(false),
  },
  chat: {
    includeThreadsInTotalUnreadCount: flag(false),
    /** Empty for the host's own folder. */
    chatDownloadFolderPath: text(),
    fontSizeScale: amount(1, { min: 0.85, max: 2 }),
  },
  search: {
    /** What a click on a contact does; null asks every time. */
    defaultContactAction: choice(ContactAction, null),
  },
  other: {
    /** Opens pictures, videos and PDF files in the program itself. */
    mediaPreviewEnabled: flag(true),
  },
} satisfies Record<string, Record<string, Kind<unknown>>>

type Table = typeof table
export type Section = keyof Table
export type Values = {
  [S in Section]: { [Name in keyof Table[S]]: Table[S][Name] extends Kind<infer Value> ? Value : never }
}

export const sections = Object.keys(table) as Section[]

export const linesOf = (section: Section): [string, Kind<unknown>][] =>
  Object.entries<Kind<unknown>>(table[section])

/** What a user has who has never chosen anything. */
export const defaults = (): Values =>
  Object.fromEntries(
    sections.map((section) => [
      section,
      Object.fromEntries(linesOf(section).map(([name, { read }]) => [name, read()])),
    ]),
  ) as unknown as Values
