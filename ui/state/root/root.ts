// The store's root: the session-wide state with all its operations.
import { onEnd, takeBack, type End } from '#ui/foundation/endings.ts'
import { runAll } from '#ui/foundation/steps.ts'
import { configurationActions } from '#ui/state/root/configuration.ts'
import { conversationMutations } from '#ui/state/root/conversations.ts'
import { directoryActions, directoryMutations } from '#ui/state/root/directory.ts'
import { fieldActions, fieldMutations } from '#ui/state/root/rootFields.ts'
import { rootGetters } from '#ui/state/root/rootGetters.ts'
import { rootEnds, rootState, type RootState } from '#ui/state/root/rootState.ts'
import { selectionActions, selectionMutations } from '#ui/state/root/selection.ts'
import { commit, dispatch, presentModules } from '#ui/state/store.ts'

export const root = {
  state: rootState,
  getters: rootGetters,
  mutations: {
    ...fieldMutations,
    ...directoryMutations,
    ...selectionMutations,
    ...conversationMutations,

    /** Clears what ends now, here and in every module. The modules' `release` runs first, since it may still need the state. */
    CLEAR_STATE(state: RootState, end: End = 'link'): void {
      const stateOf = (module: string) => (state as unknown as Record<string, unknown>)[module] as never
      const modules = Object.entries(presentModules())
      runAll([
        ...modules.map(
          ([name, { release }]) =>
            () =>
              end === 'link' && release?.(stateOf(name)),
        ),
        () => takeBack(state, { ends: rootEnds, start: rootState() }, end),
        ...modules.map(
          ([name, { ends, state: start }]) =>
            () =>
              takeBack(stateOf(name), { ends, start: start() }, end),
        ),
      ])
    },
  },
  actions: {
    ...fieldActions,
    ...directoryActions,
    ...selectionActions,
    ...configurationActions,
    clearState(_: unknown, end?: End): void {
      commit('CLEAR_STATE', end)
    },
  },
}

onEnd('link', () => dispatch('clearState', 'link'))
onEnd('user', () => dispatch('clearState', 'user'))
