// The signed-in user's preferences.
import type { ActionContext, StoreModule } from '#ui/foundation/store/operations.ts'
import type { SelectedTheme } from '#ui/foundation/themeSettings.ts'

interface PreferencesState {
  /** The look in use; empty until the first choice is applied. */
  selectedTheme: SelectedTheme | ''
  /** The user follows the operating system's look. */
  systemSettingsTheme: boolean
}

const mutations = {
  SET_THEME(state: PreferencesState, theme: SelectedTheme) {
    state.selectedTheme = theme
  },
  SET_SYSTEM_SETTINGS_THEME(state: PreferencesState, follows: boolean) {
    state.systemSettingsTheme = follows
  },
}

type Context = ActionContext<PreferencesState, typeof mutations>

export const preferences = {
  namespaced: true,
  state: (): PreferencesState => ({ selectedTheme: '', systemSettingsTheme: false }),
  getters: {},
  mutations,
  actions: {
    setTheme({ commit }: Context, theme: SelectedTheme) {
      commit('SET_THEME', theme)
    },
    setSystemSettingsTheme({ commit }: Context, follows: boolean) {
      commit('SET_SYSTEM_SETTINGS_THEME', follows)
    },
  },
} satisfies StoreModule<PreferencesState>
