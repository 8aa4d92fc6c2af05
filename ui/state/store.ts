// The page's one state store. Names and payloads of `commit` and `dispatch` are checked by the compiler.
import { createStore, type Module, type Store, type StoreOptions } from 'vuex'
import { logger } from '#ui/foundation/logger.ts'
import { modules } from '#ui/app/storeModules.ts'
import type { LaterActions, LaterGetters, LaterState } from '#ui/state/neighbours.ts'
import type {
  ActionResult,
  AreaModules,
  Getters,
  OperationName,
  Payload,
  State,
} from '#ui/state/operations.ts'
import { root } from '#ui/state/root/root.ts'

let created: Store<State> | undefined

/**
 * Made at first use, not when this file loads: so modules, records and engines may import the store that they belong
 * to. The library's own types know neither modules nor payloads; the ones used from here on do.
 */
function vuexStore(): Store<State> {
  return (created ??= createStore({ ...root(), modules: modules() } as unknown as StoreOptions<State>))
}

type PresentModules = Record<string, { namespaced: boolean; reset?: (state: never) => void }>
const added: PresentModules = {}

/** Makes an area's module part of the store. */
export function addModule<Name extends keyof AreaModules>(name: Name, module: AreaModules[Name]): void {
  Object.assign(added, { [name]: module })
  vuexStore().registerModule(name, added[name] as Module<unknown, State>)
}

/** Every module that the store has by now. */
export const presentModules = (): PresentModules => ({ ...modules(), ...added })

export const store = {
  get state(): State {
    return vuexStore().state
  },
  get getters(): Getters {
    return vuexStore().getters as Getters
  },
}

/** Changes the state at once: `commit('socket/SET_SERVER_IP', host)`. */
export function commit<Name extends OperationName<'mutations'>>(
  name: Name,
  ...payload: Payload<'mutations', Name>
): void {
  vuexStore().commit(name, payload[0])
}

/** Runs an action: `await dispatch('socket/storeUserEmail', email)`. */
export function dispatch<Name extends OperationName<'actions'>>(
  name: Name,
  ...payload: Payload<'actions', Name>
): Promise<ActionResult<Name>> {
  return vuexStore().dispatch(name, payload[0]) as Promise<ActionResult<Name>>
}

/** The state of modules that may not be there yet. */
export function laterState(): LaterState {
  return vuexStore().state as LaterState
}

export function laterGetter<Name extends keyof LaterGetters>(name: Name): LaterGetters[Name] | undefined {
  return (vuexStore().getters as Partial<LaterGetters>)[name]
}

/** Runs an action of a module that may not be there yet; without it the log says so. */
export async function dispatchLater<Name extends keyof LaterActions>(
  name: Name,
  ...payload: LaterActions[Name]
): Promise<void> {
  if (vuexStore().hasModule(name.split('/')[0] ?? '')) await vuexStore().dispatch(name, payload[0])
  else logger.app.debug('Skipped: this part of the program is not there yet', { action: name })
}
