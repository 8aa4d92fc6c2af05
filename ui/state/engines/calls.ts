// What the session needs of the call engine: the running calls, the softphone, its headset and the call pop-up.
import type { CallRecord, ConferenceRecord } from '#ui/session/calls.wire.ts'

/** A call as this client holds it. */
export interface CallSession {
  /** The PBX's record; absent until the PBX has reported the call. */
  call?: Pick<CallRecord, 'uid' | 'connectedNum'> & { cdr_uid?: string }
  /** The softphone's side of the call. */
  sip_session?: unknown
  /** The SIP Call-ID. */
  sip_id?: string
  ringing?: boolean
  incall?: boolean
  softphone_options: { softphone: boolean; onHold?: boolean; micMuted?: boolean }
  wrapup?: boolean
  remoteDtmfEnabled?: boolean
}

export const CallOnAvailableModalType = {
  DEFAULT: 0,
  PRESENCE_CHANGED: 1,
  ARE_YOU_SURE: 2,
  /** The callee's phone is in do-not-disturb. */
  DEFAULT_DND: 3,
} as const
export type CallOnAvailableModalType =
  (typeof CallOnAvailableModalType)[keyof typeof CallOnAvailableModalType]

export interface CallManager {
  readonly callSessions: readonly CallSession[]
  /** The call that the main window shows, if any. */
  readonly activeCallContactData: { readonly callId?: string }
  /** The calls in progress, as the PBX lists them after a sign-in. */
  loadCalls(list: { calls: CallRecord[]; conferences: ConferenceRecord[] }): void
  startCall(call: CallRecord): void
  connectCall(call: CallRecord): void
  updateCall(call: CallRecord): void
  finishCall(call: CallRecord): void
  updateCallState(change: { uid: string; callState: number }): void
  setRecordStatus(change: { uid: string; state: number }): void
  loadParkedCalls(calls: Record<string, unknown>[]): void
  addToParkedCalls(call: Record<string, unknown>): void
  removeParkedCall(uid: string): void
  removeCallSessionByUid(uid: string): void
  clearRemoteDtmf(call: { uid: string }): void
  removeFromCalledButUnavailableList(number: string): void
  /** A number that is no known extension counts as available. */
  isExtensionAvailable(number: string): Promise<boolean>
  isExtensionPhoneDndOn(number: string): Promise<boolean>
  /** Somebody's presence or phone has changed: a call that waits for them may be due. */
  onExtensionStatusChangeHandler(extension: string): Promise<void>
  answerCallSession(session: CallSession): unknown
  hangupCallSession(session: CallSession): unknown
  holdCallSession(session: CallSession): unknown
  unholdCallSession(session: CallSession): unknown
  muteCallSession(session: CallSession): unknown
  unmuteCallSession(session: CallSession): unknown
  showCallOnAvailableModal(offer: { extension: string; type: CallOnAvailableModalType }): void
}

/** The PBX's conference rooms and who is in them. */
export interface Conferencing {
  readonly conferences: readonly ConferenceRecord[]
  loadConferences(rooms: Record<string, unknown>[]): void
  loadOccupiedConferences(running: ConferenceRecord[]): void
  confStarted(event: Record<string, unknown>): void
  confJoin(event: Record<string, unknown>): void
  confLeave(event: Record<string, unknown>): void
  confFinished(event: Record<string, unknown>): void
  confMute(event: Record<string, unknown>): void
  confTalking(event: Record<string, unknown>): void
}

export interface Softphone {
  /** Does nothing when they are attached already. */
  initializeEventListeners(): void
  /** Registers at the PBX with the extension's own password. */
  authSIP(user: { extension: string; name: string }, secret: string): void
  inviteSIP(call: { number: string; muted?: boolean }): void
  /** Drops the registration and doesn't come back by itself. */
  forceTeardown(): void
}

export interface Headset {
  readonly headsetEventSubscription?: { closed: boolean }
  initHeadsetEventListeners(): Promise<void>
  unsubscribeFromHeadsetEvents(): void
  /** Devices by their product names. */
  onHeadsetDeviceChanged(previousDevice: string, newDevice: string): void
}

export interface CallPopup {
  /** Opens the user's own address for calls, when the settings ask for it at this event. */
  open(event: CallRecord & { event: string }): void
}
