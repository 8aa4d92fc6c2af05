// The fixed values that fields of the root state take, and the names that the PBX uses in its configuration.

/** Abilities that the PBX reports under these names. */
export const SystemFeatures = {
  /** Calls can move between the user's devices. */
  VARNOK_DEVICE_SWITCH: 'VARNOK_DEVICE_SWITCH',
  /** The PBX keeps the call history. */
  CVP_CALL_HISTORY_SYNC: 'CVP_CALL_HISTORY_SYNC',
  CVP_MMS: 'CVP_MMS',
} as const
export type SystemFeatures = (typeof SystemFeatures)[keyof typeof SystemFeatures]

/** The calling devices as settings and the PBX's configuration name them. */
export const PhoneDeviceEnum = {
  SOFTPHONE: 'softphone',
  DESKPHONE: 'deskphone',
  MOBILE: 'mobile-app',
} as const
export type PhoneDevice = (typeof PhoneDeviceEnum)[keyof typeof PhoneDeviceEnum]

/** How long a chosen caller ID holds. */
export const CallerIdState = { DEFAULT: 0, NEXT_CALL_ONLY: 1, ALL_CALLS: 2 } as const
export type CallerIdState = (typeof CallerIdState)[keyof typeof CallerIdState]

export const NavigationTab = {
  NONE: 0,
  VOICE: 1,
  MESSAGING: 2,
  EMAIL: 3,
  CHAT: 4,
  DASHBOARD: 5,
  CONTACTS: 6,
  SMS: 7,
  MEETING: 8,
  MORE: 9,
  SETTINGS: 10,
} as const
export type NavigationTab = (typeof NavigationTab)[keyof typeof NavigationTab]

/** The sections of the voice screen. */
export const VoiceTabSection = {
  CALL_HISTORY: 'call-history',
  VOICEMAILS: 'voicemails',
  PARKED_CALLS: 'parked-calls',
  CONFERENCES: 'conferences',
} as const
export type VoiceTabSection = (typeof VoiceTabSection)[keyof typeof VoiceTabSection]

/** What a click in the directory picks somebody for. `NONE` tests as unset. */
export const DirectorySelectionMode = {
  NONE: '',
  CREATING_CONF: 'creating-conference',
  EXISTING_CONF: 'existing-conference',
  CREATING_GROUP: 'creating-group',
  EXISTING_SESSION: 'existing-session',
  CREATING_MEETING: 'creating-meeting',
  SCHEDULING_MEETING: 'scheduling-meeting',
  INVITE_PARTICIPANTS: 'invite-participants',
  ADD_TO_ONGOING_CALL: 'add-to-ongoing-call',
  TRANSFER_TO_CONTACT: 'transfer-to-contact',
  TRANSFER_TO_QUEUE: 'transfer-to-queue',
  TRANSFER_TO_AGENT: 'transfer-to-agent',
  TRANSFER_TO_RING_GROUP: 'transfer-to-ring-group',
} as const
export type DirectorySelectionMode = (typeof DirectorySelectionMode)[keyof typeof DirectorySelectionMode]

/** The modes in which one target is picked. */
export const CALL_TRANSFER_MODES: ReadonlySet<DirectorySelectionMode> = new Set([
  DirectorySelectionMode.TRANSFER_TO_CONTACT,
  DirectorySelectionMode.TRANSFER_TO_QUEUE,
  DirectorySelectionMode.TRANSFER_TO_AGENT,
  DirectorySelectionMode.TRANSFER_TO_RING_GROUP,
])

export { PhoneDNDStatus } from '#host/types/presence.ts'

/** What an extension's phone does. */
export const PhoneInfoStatus = {
  UNKNOWN: -1,
  IDLE: 0,
  IN_USE: 1,
  BUSY: 2,
  /** Not registered. */
  UNAVAILABLE: 4,
  RINGING: 8,
  IN_USE_AND_RINGING: 9,
  ON_HOLD: 16,
  IN_USE_AND_ON_HOLD: 17,
} as const
export type PhoneInfoStatus = (typeof PhoneInfoStatus)[keyof typeof PhoneInfoStatus]
