// The floating list of calls: the main window sends it copies of its calls and gets back what the user did.
import type { Subscribe, SubscribeWithEvent, Unsubscribe } from '#host/types/members.ts'

/** A call as the floating list shows it. */
export interface SerializedCallSession {
  call: {
    uid: string
    connectedNum: string
    connectedName: string
    state: number
    ctype: number
    isConferenceCall: boolean
    sip_call_id?: string
    cdr_uid?: string
    crmCallId?: string
  }
  confid: string | null
  /** The softphone's side of a call never leaves its window. */
  sip_session: null
  softphone_options: { softphone: boolean; onHold: boolean; micMuted: boolean }
  /** Whether nobody hears the user, for want of a microphone. */
  isUnheard: boolean
  supervisedTransfer: boolean
  supervisedTransferTarget: string | null
  supervisedTransferName: string | null
  transferButtonsDisabled: boolean
  /** Why the call can be neither answered nor resumed now; empty when it can. */
  whyToWait: string
}

export interface CallStackPayload {
  sessions: SerializedCallSession[]
  theme: string
  hasActiveCalls: boolean
}

export interface CallClickPayload {
  call: Pick<
    SerializedCallSession['call'],
    'uid' | 'connectedNum' | 'connectedName' | 'crmCallId' | 'cdr_uid'
  >
  confid: string | null
}

export type DetachedToastAction =
  | 'answer'
  | 'hangup'
  | 'hold'
  | 'resume'
  | 'mute'
  | 'unmute'
  | 'cancel-transfer'
  | 'complete-transfer'

interface DetachedToastActionPayload {
  action: DetachedToastAction
  uid: string
}

export interface CallStackNotices {
  updateCallStackData(payload: CallStackPayload): void
  /** Height in pixels. */
  resizeCallStack(height: number): void
  hideCallStack(): void
  updateCallStackTheme(theme: string): void
  sendCallStackCallClicked(session: CallClickPayload): void
  sendDetachedToastAction(action: DetachedToastAction, uid: string): void
}

export interface CallStackPushes {
  onCallStackData: [payload: Pick<CallStackPayload, 'sessions' | 'theme'>]
  onCallStackTheme: [theme: string]
  onCallStackCallClicked: [session: CallClickPayload]
  onDetachedToastAction: [payload: DetachedToastActionPayload]
}

export interface CallStackListeners {
  onCallStackData: SubscribeWithEvent<CallStackPushes['onCallStackData']>
  offCallStackData: Unsubscribe
  onCallStackTheme: SubscribeWithEvent<CallStackPushes['onCallStackTheme']>
  offCallStackTheme: Unsubscribe
  onCallStackCallClicked: Subscribe<CallStackPushes['onCallStackCallClicked']>
  offCallStackCallClicked: Unsubscribe
  onDetachedToastAction: SubscribeWithEvent<CallStackPushes['onDetachedToastAction']>
  offDetachedToastAction: Unsubscribe
}
