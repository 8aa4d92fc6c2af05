// Live calls for the tests of code that only reads them.
import { Call } from '#ui/calls/engine/records/call.ts'
import { CallSession, type SoftphoneOptions } from '#ui/calls/engine/records/callSession.ts'
import type { SipSession } from '#ui/calls/engine/softphone/sipSession.ts'
import type { CallRecord } from '#ui/session/calls.wire.ts'

/** The softphone's side of the call with that uid. */
export const sipOf = (uid: string): SipSession => ({ request: { callId: `sip-${uid}` } }) as never

/** A live call on the softphone, unless the options say otherwise. Its timer doesn't run. */
export function heldCall(
  uid: string,
  record: Partial<CallRecord> = {},
  { softphone = true, ...options }: Partial<SoftphoneOptions> = {},
): CallSession {
  const call = new Call({ uid, cdr_uid: `cdr-${uid}`, ...record })
  const session = new CallSession(call, softphone ? sipOf(uid) : null, { softphone, ...options })
  session.end()
  return session
}
