// The page's one state store. Names and payloads of `commit` and `dispatch` are checked by the compiler.
import { createStore, type Store } from 'vuex'
import type {
  ActionResult,
  AreaModules,
  Getters,
  OperationName,
  Payload,
  State,
  StoreModule,
} from '#ui/state/operations.ts'

type Module = Pick<StoreModule<object>, 'namespaced' | 'ends'> & {
  state: () => object
  release?: (state: never) => void
}
type Modules = Record<string, Module>

let created: Store<State> | undefined
const modules: Modules = {}

/** The library's own types know neither modules nor payloads; the ones used from here on do. */
function vuexStore(): Store<State> {
  if (!created) throw new Error('This page has no store: its entry makes one with `setUpStore`.')
  return created
}

/** Makes the store from its root and the modules that the first screen needs. Once for each page, by its entry. */
export function setUpStore(root: object, firstModules: Modules): void {
  Object.assign(modules, firstModules)
  created = createStore<State>({ ...root, modules: firstModules })
}

/** Makes an area's module part of the store. */
export function addModule<Name extends keyof AreaModules>(name: Name, module: AreaModules[Name]): void {
  modules[name] = module
  vuexStore().registerModule(name, modules[name])
}

/** Every module that the store has by now. */
export const presentModules = (): Readonly<Modules> => modules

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

/** An action as a function, for an engine that hands it to the floors below. */
export const dispatcher =
  <Name extends OperationName<'actions'>>(name: Name) =>
  (...payload: Payload<'actions', Name>): void =>
    void dispatch(name, ...payload)
