// The body's class for a saved theme name: the same answer in every window.
import { Theme } from '#ui/foundation/look/themeSettings.ts'

/** A brand's style sheet says with this variable that its light look wants the icons of the dark one. */
export function usesDarkThemeIcons(): boolean {
  return Boolean(Number(getComputedStyle(document.documentElement).getPropertyValue('--dark_theme_icons')))
}

/** A name that isn't known shows the light theme. */
export function resolveThemeClass(savedTheme: string): Theme {
  switch (savedTheme.replace(/\s+/g, '_').toLowerCase()) {
    case 'system_settings':
      return matchMedia('(prefers-color-scheme: dark)').matches ? Theme.DARK : Theme.DEFAULT_LIGHT
    case 'light':
      return usesDarkThemeIcons() ? Theme.DEFAULT_DARK : Theme.DEFAULT_LIGHT
    case 'dark':
      return Theme.DARK
    case 'navy_blue':
      return Theme.NAVY_BLUE
    default:
      return Theme.DEFAULT_LIGHT
  }
}
