// How the user has chosen to be reached goes out until the PBX has reported it: nobody notices at once that a line is dead.
// The next link tells first what is so by now, and another choice that was made since stands.
import { effectScope, watch } from 'vue'
import { onEnd } from '#ui/foundation/endings.ts'
import { AccountActions, type AccountRequest } from '#ui/session/account.wire.ts'
import { send } from '#ui/session/link/link.ts'
import type { StatusRecord } from '#ui/session/presence.wire.ts'
import { session } from '#ui/state/session/session.ts'
import { store } from '#ui/state/store.ts'

const MINUTE = 60_000

/** Ends the last request of each kind. */
const forget = new Map<string, () => void>()
onEnd('user', () => forget.forEach((end) => end()))

interface Choice {
  request: AccountRequest
  /** As the PBX will report it. */
  chosen: string
  /** Undefined between a link and what the next one tells first. */
  reported: () => string | undefined
  /** What is still to be asked for later; nothing once that has passed. */
  renew?: () => AccountRequest | undefined
  /** What the earlier choice has become by itself. */
  lapse?: () => string | undefined
}

function tellUntilReported({ request, chosen, reported, renew = () => request, lapse }: Choice): void {
  const waiting = effectScope(true)
  forget.get(request.action)?.()
  forget.set(request.action, () => waiting.stop())
  let before = reported()
  send(request)
  if (before === chosen) return
  const take = (now: string | undefined, last: string | undefined) => {
    if (now === undefined) return
    before ??= now
    const isStillWanted = last === undefined && now !== chosen && (now === before || now === lapse?.())
    const rest = isStillWanted && renew()
    if (rest) send(rest)
    // A change says that the line is alive, and a later one may be another device's.
    else waiting.stop()
  }
  waiting.run(() => watch(reported, take))
}

const nameOf = ({ sc, sm }: StatusRecord, ends: number) => `${sc} ${sm} ${ends}`

/** @param expiry in minutes; 0 for a status that stays */
export function changeStatus(status: StatusRecord, expiry = 0): void {
  const { sc, sm } = status
  const request = { action: AccountActions.CHANGE_STATUS, sc, sm, expiry } as const
  const end = Date.now() + expiry * MINUTE
  const { my_expiry: endBefore } = store.state.presence
  tellUntilReported({
    request,
    chosen: nameOf(status, expiry && Math.round(end / 1000)),
    reported() {
      const { presence, my_expiry } = store.state.presence
      const own = presence.getByExtension(session.currentUserExt)
      // Until the PBX has told of somebody they have an empty record.
      return own?.online_status
        ? nameOf({ sc: own.status_code, sm: own.status_message }, my_expiry)
        : undefined
    },
    renew() {
      const left = Math.ceil((end - Date.now()) / MINUTE)
      if (expiry === 0) return request
      return left > 0 ? { ...request, expiry: left } : undefined
    },
    lapse: () => (endBefore > 0 && endBefore * 1000 <= Date.now() ? nameOf({ sc: 0, sm: '' }, 0) : undefined),
  })
}

export function setDND(dnd: 0 | 1): void {
  tellUntilReported({
    request: { action: AccountActions.SET_DND, dnd },
    chosen: String(dnd),
    reported: () => store.state.contacts?.getByExtension(session.currentUserExt)?.dnd.toString(),
  })
}
