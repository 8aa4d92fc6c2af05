// The store's root: the session-wide state with all its operations.
import { configurationActions } from '#ui/state/root/configuration.ts'
import { conversationMutations } from '#ui/state/root/conversations.ts'
import { directoryActions, directoryMutations } from '#ui/state/root/directory.ts'
import { fieldActions, fieldMutations } from '#ui/state/root/rootFields.ts'
import { rootGetters } from '#ui/state/root/rootGetters.ts'
import { lastingDefaults, sessionDefaults, type RootState } from '#ui/state/root/rootState.ts'
import { selectionActions, selectionMutations } from '#ui/state/root/selection.ts'
import { commit, presentModules } from '#ui/state/store.ts'
import { engine } from '#ui/state/engines/engines.ts'

export const root = {
  state: (): RootState => ({ ...sessionDefaults(), ...lastingDefaults() }),
  getters: rootGetters,
  mutations: {
    ...fieldMutations,
    ...directoryMutations,
    ...selectionMutations,
    ...conversationMutations,

    /** Forgets the user who has signed out, here and in every module. */
    CLEAR_STATE(state: RootState): void {
      Object.assign(state, sessionDefaults())
      const moduleStates = state as unknown as Record<string, never>
      for (const [name, module] of Object.entries(presentModules()))
        module.reset?.(moduleStates[name] as never)
      engine('fileSharing').cancelAllPendingTransfers()
    },
  },
  actions: {
    ...fieldActions,
    ...directoryActions,
    ...selectionActions,
    ...configurationActions,
    clearState(): void {
      commit('CLEAR_STATE')
    },
  },
}
