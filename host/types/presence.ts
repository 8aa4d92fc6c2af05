// The codes of a presence status and of how long it lasts, which the tray and the pages share.

export const PresenceStatus = {
  IDLE: 0,
  BUSY: 1,
  DND: 2,
  AFK: 3,
  OFFLINE: 4,
  ONCALL: 5,
  CUSTOM: 6,
} as const
export type PresenceStatus = (typeof PresenceStatus)[keyof typeof PresenceStatus]

/** How long a presence status is to last, as the user chooses it. */
export const PresenceStatusDuration = {
  TODAY: 0,
  ONE_HOUR: 1,
  FOUR_HOURS: 2,
  EIGHT_HOURS: 3,
  TWELVE_HOURS: 4,
  TWO_DAYS: 5,
  FIVE_DAYS: 6,
  THIS_WEEK: 7,
  ALWAYS: 8,
} as const
export type PresenceStatusDuration = (typeof PresenceStatusDuration)[keyof typeof PresenceStatusDuration]

/** The phone's own do-not-disturb, as the PBX reports it. */
export const PhoneDNDStatus = { OFF: 0, ON: 1 } as const
export type PhoneDNDStatus = (typeof PhoneDNDStatus)[keyof typeof PhoneDNDStatus]

/** The id of the one pop-up in which the user confirms a status from the tray. */
export const PRESENCE_WINDOW = 'presence-status-window'
