// Tells whether the phone of a colleague who is consulted in an attended transfer still rings, or was answered.
import type { CallSession } from '#ui/calls/engine/records/callSession.ts'
import { PresenceStatus } from '#ui/session/presence.wire.ts'
import { store } from '#ui/state/store.ts'
import { PhoneInfoStatus } from '#ui/state/values.ts'

export const TransferCallStatus = { RINGING: 'ringing', ONCALL: 'oncall' } as const
export type TransferCallStatus = (typeof TransferCallStatus)[keyof typeof TransferCallStatus]

/** What the PBX says of a phone that was answered. A target who puts the call on hold, or gets a second one, is still there. */
const IN_CALL_HINTS: readonly (PhoneInfoStatus | undefined)[] = [
  PhoneInfoStatus.IN_USE,
  PhoneInfoStatus.BUSY,
  PhoneInfoStatus.IN_USE_AND_RINGING,
  PhoneInfoStatus.ON_HOLD,
  PhoneInfoStatus.IN_USE_AND_ON_HOLD,
]

export function transferStatusOf({
  supervisedTransferTarget: target,
}: CallSession): TransferCallStatus | null {
  if (!target) return null
  const { presence, contacts } = store.state
  const known = presence.presence.getByExtension(target)
  if (known?.ringing) return TransferCallStatus.RINGING
  const hint = contacts?.getByExtension(target)?.hint
  // After a sign-in the PBX tells of a phone only once that changes. Whom it lists as on a call has answered before.
  const isOnCall =
    hint === PhoneInfoStatus.UNKNOWN
      ? known?.status_icon === PresenceStatus.ONCALL
      : IN_CALL_HINTS.includes(hint)
  return isOnCall ? TransferCallStatus.ONCALL : null
}

/** Whether the transfer must wait: a colleague has to answer first. Of other targets nobody can tell whether they have. */
export function areTransferButtonsDisabled(session: CallSession): boolean {
  const target = session.supervisedTransferTarget
  const isColleague = !!target && !!store.state.contacts?.getByExtension(target)?.user_id
  return isColleague && transferStatusOf(session) !== TransferCallStatus.ONCALL
}
