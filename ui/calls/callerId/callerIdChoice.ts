// Puts a caller ID in force, for one call or for all.
import { CallerIdType } from '#ui/foundation/values/callerId.ts'
import { SettingsStorageService } from '#ui/foundation/settingsStorageService.ts'
import { useModalsStore } from '#ui/state/modals.ts'
import { emitter } from '#ui/state/session/proxyEvents.ts'
import { session } from '#ui/state/session/session.ts'
import { commit, dispatch } from '#ui/state/store.ts'
import { CallerIdState } from '#ui/state/values.ts'

/** Without a number, the default caller ID is taken. Whoever chooses a caller ID wants it shown, so it is no longer hidden. */
export function applyCallerId(
  lifetime: CallerIdState,
  number = '',
  type: CallerIdType = CallerIdType.CALLER_ID,
): void {
  emitter.emit('block-callerid', CallerIdState.DEFAULT)
  commit('setCallerIDPrefix', number)
  commit('setCallerIDType', type)
  void dispatch('saveCallerIdState', lifetime)
  useModalsStore().updateSelectedCallerId('')
  if (lifetime === CallerIdState.NEXT_CALL_ONLY) return
  SettingsStorageService.permanentCallerId(session.currentUserId).set(number)
  SettingsStorageService.permanentCallerIdType(session.currentUserId).set(number ? type : '')
}
