// What the floors below need of the call engine: the running calls, the softphone, its devices and the call pop-up.
import type { callManager } from '#ui/calls/engine/callmanager/callManager.ts'
import type { conferences } from '#ui/calls/engine/conferencing/conferences.ts'

export type { MediaManager } from '#ui/calls/engine/devices/mediaManager.ts'
export type { HeadsetIntegration as Headset } from '#ui/calls/engine/headset/headsetIntegration.ts'
export type { CallPopup } from '#ui/calls/engine/popup/callPopup.ts'
export type { CallSession } from '#ui/calls/engine/records/callSession.ts'
export type { Softphone } from '#ui/calls/engine/softphone/softphone.ts'

export type CallManager = typeof callManager
export type Conferencing = typeof conferences

export const CallOnAvailableModalType = {
  DEFAULT: 0,
  PRESENCE_CHANGED: 1,
  ARE_YOU_SURE: 2,
  /** The callee's phone is in do-not-disturb. */
  DEFAULT_DND: 3,
} as const
export type CallOnAvailableModalType =
  (typeof CallOnAvailableModalType)[keyof typeof CallOnAvailableModalType]
