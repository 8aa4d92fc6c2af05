// How the user has chosen to be reached goes out on each link until the PBX has reported it: nobody notices at once that a
// line is dead.
import { effectScope, watch } from 'vue'
import { onEnd } from '#ui/foundation/endings.ts'
import type { AccountRequest } from '#ui/session/account.wire.ts'
import { send } from '#ui/session/link/link.ts'
import type { StatusRecord } from '#ui/session/presence.wire.ts'
import { session } from '#ui/state/session/session.ts'
import { SocketState } from '#ui/state/session/socket.ts'
import { store } from '#ui/state/store.ts'

/** Ends the last request of each kind. */
const forget = new Map<string, () => void>()
onEnd('user', () => forget.forEach((end) => end()))

/** @param reported undefined between a link and what the next one tells first */
function tellUntilReported(
  request: AccountRequest,
  chosen: string,
  reported: () => string | undefined,
): void {
  const waiting = effectScope(true)
  forget.get(request.action)?.()
  forget.set(request.action, () => waiting.stop())
  send(request)
  waiting.run(() => {
    watch(
      () => store.state.socket.socketState === SocketState.AUTHORIZED,
      (isLinked) => isLinked && send(request),
    )
    watch(
      reported,
      // Any change says that the line is alive, and a later one may be another device's.
      (now, before) => (now === chosen || (now && before)) && waiting.stop(),
      { immediate: true },
    )
  })
}

const nameOf = ({ sc, sm }: StatusRecord) => `${sc} ${sm}`

export function changeStatus(status: StatusRecord, expiry = 0): void {
  const { sc, sm } = status
  tellUntilReported({ action: 'change_status', sc, sm, expiry }, nameOf(status), () => {
    const own = store.state.presence.presence.getByExtension(session.currentUserExt)
    return own && nameOf({ sc: own.status_code, sm: own.status_message })
  })
}

export function setDND(dnd: 0 | 1): void {
  tellUntilReported({ action: 'set_dnd', dnd }, String(dnd), () =>
    store.state.contacts?.getByExtension(session.currentUserExt)?.dnd.toString(),
  )
}
