// Store modules of areas that join later, as far as the root store reads and calls them. A module that is added with
// `addModule` is reached by these names without a change here.
import type { RouteLocationNormalized } from 'vue-router'
import type { CallSession as EngineCallSession } from '#ui/state/engines/calls.ts'

/** A live call, as the conversations list holds it. */
export interface CallSession extends EngineCallSession {
  /** The other party's number. */
  readonly number: string
  /** The PBX conference that the call belongs to. */
  readonly confid?: string | null
  readonly sip_session?: SipSession | null
  isSameCallSession(other: CallSession): boolean
}

export interface SipSession {
  readonly request: { callId: string }
}

/** A dial-out that brings somebody into a conference, as the PBX reports it. */
export interface BgJobReport {
  /** The conference's number. */
  conf_number: string
  number: string
  id: string
  /** 4 and above are final. */
  state: number
  state_text: string
  user_data?: unknown
}

/** Somebody in a conference, or somebody who was, or a dial-out that is still running. */
export interface ConferenceMember {
  readonly cid: string
  id?: string
  state?: number
  state_text?: string
  /** Undefined for a dial-out; null while present. */
  readonly leftReason?: string | null
  readonly isActive?: boolean
}

export interface Conference {
  readonly number: string
  participants: ConferenceMember[]
}

export interface LaterState {
  conferencing?: { conferences: Conference[] }
  sms?: { newSmsView: boolean }
}

/** Actions by name, with what they take. */
export interface LaterActions {
  'sms/setSMSFooter': [text: string]
  'sms/switchNewSmsViewState': []
  'meeting/initialize': []
  'meeting/setPreExpandRoute': [route: RouteLocationNormalized]
}

export interface LaterGetters {
  'ongoingmeeting/noOngoingMeeting': boolean
}
