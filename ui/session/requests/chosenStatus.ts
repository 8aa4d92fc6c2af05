// The status that the user has chosen goes out on each link until the PBX has reported it: nobody notices at once that a
// line is dead.
import { effectScope, watch } from 'vue'
import { onEnd } from '#ui/foundation/endings.ts'
import type { AccountRequest } from '#ui/session/account.wire.ts'
import { send } from '#ui/session/link/link.ts'
import type { StatusRecord } from '#ui/session/presence.wire.ts'
import { session } from '#ui/state/session/session.ts'
import { SocketState } from '#ui/state/session/socket.ts'
import { store } from '#ui/state/store.ts'

let forget = () => {}
onEnd('user', () => forget())

const nameOf = ({ sc, sm }: StatusRecord) => `${sc} ${sm}`

/** Undefined between a link and what the next one tells first. */
function reportedStatus(): string | undefined {
  const own = store.state.presence.presence.getByExtension(session.currentUserExt)
  return own && nameOf({ sc: own.status_code, sm: own.status_message })
}

export function changeStatus(status: StatusRecord, expiry = 0): void {
  const { sc, sm } = status
  const request: AccountRequest = { action: 'change_status', sc, sm, expiry }
  const tell = () => send(request)
  forget()
  const waiting = effectScope(true)
  forget = () => waiting.stop()
  tell()
  waiting.run(() => {
    watch(
      () => store.state.socket.socketState === SocketState.AUTHORIZED,
      (isLinked) => isLinked && tell(),
    )
    watch(
      reportedStatus,
      // Any change says that the line is alive, and a later one may be another device's.
      (now, before) => (now === nameOf(status) || (now && before)) && waiting.stop(),
      { immediate: true },
    )
  })
}
