// The presence that the user chose in the tray's pop-up, and the phone's do-not-disturb.
import { whenever } from '@vueuse/core'
import type { Contact } from '#host/types/people.ts'
import { PresenceStatusDuration } from '#host/types/presence.ts'
import { onEnd } from '#ui/foundation/endings.ts'
import { convertPresenceExpirationToMins } from '#ui/foundation/time/presenceEnd.ts'
import { dispatch, store } from '#ui/state/store.ts'
import { PresenceStatus } from '#ui/session/presence.wire.ts'
import { keepStatusDuration } from '#ui/session/presenceNotices.ts'
import { emitter } from '#ui/state/session/proxyEvents.ts'
import { SocketState } from '#ui/state/session/socket.ts'

/** The user menu shows the form for the status that was chosen in the tray. */
export function openStatusForm(status: number): void {
  const known = Object.values(PresenceStatus).find((value) => value === status)
  if (known !== undefined) void dispatch('setTrayPresenceStatus', known)
}

/** Ends the wait of a duration for its user to be known again: another was chosen, or the user has gone. */
let stopWaiting = () => {}
onEnd('user', () => stopWaiting())

function whenLinked(act: () => void): void {
  stopWaiting()
  stopWaiting = whenever(() => store.state.socket.socketState === SocketState.AUTHORIZED, act, {
    immediate: true,
    once: true,
  })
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
  whenLinked(() => keepStatusDuration(duration))
}

export function toggleDnd({ dnd }: Pick<Contact, 'dnd'>): void {
  emitter.emit('dnd', dnd === 1 ? 0 : 1)
}
