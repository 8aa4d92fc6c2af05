// Cancels an attended transfer whose target has declined or hung up, so that the user is back with the caller.
import { watch, type WatchHandle } from 'vue'
import { cancelAttendedTransfer } from '#ui/calls/engine/callmanager/callActions.ts'
import { transferStatusOf, type TransferCallStatus } from '#ui/calls/engine/callmanager/transferTarget.ts'
import { store } from '#ui/state/store.ts'

/** For how long a target may neither ring nor be in a call. For a moment after they answer, the PBX reports neither. */
const GRACE_MS = 3000

const transfers = (): ReadonlyMap<string, TransferCallStatus | null> =>
  new Map(
    store.state.callmanager.callSessions
      .filter(({ supervisedTransfer }) => supervisedTransfer)
      .map((session) => [session.call.uid, transferStatusOf(session)]),
  )

export function watchTransferTargets(): WatchHandle {
  const timers = new Map<string, ReturnType<typeof setTimeout>>()
  return watch(transfers, (now, before) => {
    for (const [uid, timer] of timers)
      if (now.get(uid) !== null) {
        clearTimeout(timer)
        timers.delete(uid)
      }
    for (const [uid, status] of now)
      if (!status && before.get(uid))
        timers.set(
          uid,
          setTimeout(() => cancelAttendedTransfer(uid), GRACE_MS),
        )
  })
}
