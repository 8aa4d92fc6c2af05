// The root state: what belongs to the session as a whole and to no module.
import type { ActionContext, State } from '#ui/foundation/store/operations.ts'
import type { ExtensionRecord } from '#ui/session/directory.wire.ts'

export interface RootState {
  /** The signed-in user's entry of the directory; null until the directory has arrived. */
  currentUser: ExtensionRecord | null
}

const defaults = (): RootState => ({ currentUser: null })

const mutations = {
  SET_CURRENT_USER(state: RootState, user: ExtensionRecord) {
    state.currentUser = user
  },
  CLEAR_STATE(state: RootState) {
    Object.assign(state, defaults())
  },
}

type Context = ActionContext<RootState, typeof mutations>

export const root = {
  state: defaults,
  getters: {
    isUserAuthenticated: (state: State): boolean => !state.socket.userLoggedOut,
  },
  mutations,
  actions: {
    clearState({ commit }: Context) {
      commit('CLEAR_STATE')
    },
  },
}
