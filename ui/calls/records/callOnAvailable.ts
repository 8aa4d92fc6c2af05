// The forms of the dialog that offers to call somebody once they are free.

export const CallOnAvailableModalType = {
  DEFAULT: 0,
  PRESENCE_CHANGED: 1,
  ARE_YOU_SURE: 2,
  /** The callee's phone is in do-not-disturb. */
  DEFAULT_DND: 3,
} as const
export type CallOnAvailableModalType =
  (typeof CallOnAvailableModalType)[keyof typeof CallOnAvailableModalType]
