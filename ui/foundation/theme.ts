// Puts the chosen look on the page, and follows the operating system where the user wants that.
import { computed, onScopeDispose, watch } from 'vue'
import { desktopAPI } from '#ui/foundation/desktop.ts'
import { SettingsStorageService } from '#ui/foundation/settingsStorageService.ts'
import { commit, store } from '#ui/foundation/store/store.ts'
import {
  Theme,
  ThemeSettingsEnum,
  type SelectedTheme,
  type ThemeSetting,
} from '#ui/foundation/themeSettings.ts'

const systemIsDark = matchMedia('(prefers-color-scheme: dark)')

/** A brand's style sheet says with this variable that its light look wants the icons of the dark one. */
function usesDarkIcons(): boolean {
  return Number(getComputedStyle(document.documentElement).getPropertyValue('--dark_theme_icons')) !== 0
}

function themeClass(theme: SelectedTheme): Theme {
  if (theme === ThemeSettingsEnum.LIGHT) return usesDarkIcons() ? Theme.DEFAULT_DARK : Theme.DEFAULT_LIGHT
  return theme === ThemeSettingsEnum.DARK ? Theme.DARK : Theme.NAVY_BLUE
}

function setThemeClass(theme: SelectedTheme): void {
  document.body.classList.remove(...Object.values(Theme))
  document.body.classList.add(themeClass(theme))
  // The colour that stood in for the look until now.
  document.documentElement.style.removeProperty('background-color')
}

function applySetting(setting: ThemeSetting): void {
  const follows = setting === ThemeSettingsEnum.DEFAULT
  commit('preferences/SET_SYSTEM_SETTINGS_THEME', follows)
  commit('preferences/SET_THEME', follows ? systemTheme() : setting)
}

function systemTheme(): SelectedTheme {
  return systemIsDark.matches ? ThemeSettingsEnum.DARK : ThemeSettingsEnum.LIGHT
}

/** For the page's root component: shows the saved look and keeps it right while the page lives. */
export function useTheme(): void {
  const follow = (theme: SelectedTheme) => {
    if (store.state.preferences.systemSettingsTheme) commit('preferences/SET_THEME', theme)
  }
  const followBrowser = () => follow(systemTheme())
  if (desktopAPI) desktopAPI.onThemeUpdated(follow)
  else systemIsDark.addEventListener('change', followBrowser)
  onScopeDispose(() => {
    desktopAPI?.offThemeUpdated()
    systemIsDark.removeEventListener('change', followBrowser)
  })

  watch(
    () => store.state.preferences.selectedTheme,
    (theme) => theme && setThemeClass(theme),
    { flush: 'sync' },
  )
  applySetting(SettingsStorageService.getTheme())
}

/** For a theme chooser: the user's setting, read and written. */
export function useThemeChanger() {
  return computed<ThemeSetting>({
    get: () => {
      const { selectedTheme, systemSettingsTheme } = store.state.preferences
      return systemSettingsTheme || !selectedTheme ? ThemeSettingsEnum.DEFAULT : selectedTheme
    },
    set: (setting) => {
      SettingsStorageService.setTheme(setting)
      applySetting(setting)
    },
  })
}
