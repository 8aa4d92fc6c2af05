// The presence that the user chose in the tray's pop-up, and the phone's do-not-disturb.
import type { Contact } from '#host/types/people.ts'
import { convertPresenceExpirationToMins, PresenceStatusDuration } from '#ui/foundation/time/duration.ts'
import { dispatch } from '#ui/state/store.ts'
import { PresenceStatus } from '#ui/session/presence.wire.ts'
import { keepStatusDuration } from '#ui/session/presenceNotices.ts'
import { emitter } from '#ui/state/session/proxyEvents.ts'

/** The user menu shows the form for the status that was chosen in the tray. */
export function openStatusForm(status: number): void {
  const known = Object.values(PresenceStatus).find((value) => value === status)
  if (known !== undefined) void dispatch('setTrayPresenceStatus', known)
}

export function takePresenceAnswer(
  isChosen: boolean,
  duration: number = PresenceStatusDuration.ALWAYS,
  presenceStatus: number = PresenceStatus.IDLE,
  customStatus = 0,
  message = '',
): void {
  if (!isChosen) return
  const status =
    presenceStatus === PresenceStatus.CUSTOM
      ? { sc: customStatus, sm: message }
      : { sc: presenceStatus, sm: '' }
  emitter.emit('change-status', status, convertPresenceExpirationToMins(duration))
  keepStatusDuration(duration)
}

export function toggleDnd({ dnd }: Pick<Contact, 'dnd'>): void {
  emitter.emit('dnd', dnd === 1 ? 0 : 1)
}
