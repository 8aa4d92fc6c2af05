// Asks people into a running call. Whom the PBX won't add stays with the call, for the form in which they were picked.
import { findCallSessionByUid, type PickedContact } from '#ui/calls/engine/callmanager/state.ts'
import { hasUid } from '#ui/calls/engine/callmanager/transfers.ts'
import type { CallSession } from '#ui/calls/engine/records/callSession.ts'
import { emitter } from '#ui/state/session/proxyEvents.ts'
import { store } from '#ui/state/store.ts'

export function invite(session: CallSession, people: readonly PickedContact[]): void {
  if (!hasUid(session)) return
  session.invited = people
  emitter.emit(
    'add-into-call',
    session.call.uid,
    people.map(({ extension }) => extension),
  )
}

/** Keeps the people whom the PBX has refused to add, for the form in which they were picked. */
export function keepInvited(uid: string): void {
  const session = findCallSessionByUid(store.state.callmanager, uid)
  if (session) session.notAdded = session.invited
}
