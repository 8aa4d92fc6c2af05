// What the exchange wants of a phone during one call, be it a softphone or a simulated one.
import { EventEmitter } from 'node:events'
import type { Status } from '#sandbox/telephony/sip/message.ts'

/** Why a call ends, as a softphone that still waits for an answer is told, and as reports word it. */
export interface Cause {
  status: Status
  text: string
}

export const Cause = {
  HUNG_UP: { status: 487, text: 'Hangup' },
  ANSWERED_ELSEWHERE: { status: 487, text: 'Answered elsewhere' },
  BUSY: { status: 486, text: 'Busy' },
  DECLINED: { status: 603, text: 'Declined' },
  NO_ANSWER: { status: 480, text: 'No answer' },
  UNAVAILABLE: { status: 480, text: 'Unavailable' },
  LOST: { status: 480, text: 'Connection lost' },
  UNKNOWN_NUMBER: { status: 404, text: 'Destination not recognized' },
  NO_AUDIO: { status: 488, text: 'No audio' },
  NETWORK_FAILURE: { status: 503, text: 'Network failure' },
} as const satisfies Record<string, Cause>

/** What the phone's user does. */
interface PhoneEvents {
  answered: []
  ended: [Cause]
  /** `isHolding` may have changed. */
  hold: []
  key: [digit: string]
}

export abstract class Phone extends EventEmitter<PhoneEvents> {
  readonly sipCallId: string | undefined
  isHolding = false

  /** The other end of a call that was placed on this phone rings. */
  ringBack?(): void
  /** The other end of a call that was placed on this phone has answered. */
  connect?(): void
  /** Ends the call on the exchange's side, so that no "ended" follows. */
  abstract hangUp(cause: Cause): void
  abstract speak(): Int16Array | undefined
  abstract hear(frame: Int16Array): void
}
