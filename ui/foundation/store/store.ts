// The page's one state store. Names and payloads of `commit` and `dispatch` are checked by the compiler.
import { createStore, type StoreOptions } from 'vuex'
import { modules } from '#ui/foundation/store/modules.ts'
import type { ActionResult, Getters, OperationName, Payload, State } from '#ui/foundation/store/operations.ts'
import { root } from '#ui/foundation/store/root.ts'

// The library's own types know neither modules nor payloads; the ones used from here on do.
const vuexStore = createStore({ ...root, modules } as unknown as StoreOptions<State>)

export const store: { readonly state: State; readonly getters: Getters } = vuexStore

/** Changes the state at once: `commit('socket/SET_SERVER_IP', host)`. */
export function commit<Name extends OperationName<'mutations'>>(
  name: Name,
  ...payload: Payload<'mutations', Name>
): void {
  vuexStore.commit(name, payload[0])
}

/** Runs an action: `await dispatch('socket/storeUserEmail', email)`. */
export function dispatch<Name extends OperationName<'actions'>>(
  name: Name,
  ...payload: Payload<'actions', Name>
): Promise<ActionResult<Name>> {
  return vuexStore.dispatch(name, payload[0]) as Promise<ActionResult<Name>>
}
