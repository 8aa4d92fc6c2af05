// Saved settings in the page storage, which all pages of the program share. Every call goes to the storage at once.
import { ThemeSettingsEnum, type ThemeSetting } from '#ui/foundation/themeSettings.ts'

const THEME = 'settings-theme'
const LANGUAGE = 'settings-lang'
const CUSTOM_HOST = 'custom-host'

const themes: readonly string[] = Object.values(ThemeSettingsEnum)
const isThemeSetting = (text: string | null): text is ThemeSetting => text !== null && themes.includes(text)

export class SettingsStorageService {
  /** A text that is no theme is dropped from the storage. */
  static getTheme(): ThemeSetting {
    const theme = localStorage.getItem(THEME)
    if (isThemeSetting(theme)) return theme
    localStorage.removeItem(THEME)
    return ThemeSettingsEnum.DEFAULT
  }

  static setTheme(theme: ThemeSetting): void {
    localStorage.setItem(THEME, theme)
  }

  static getLanguage(): string | null {
    return localStorage.getItem(LANGUAGE)
  }

  static setLanguage(language: string): void {
    localStorage.setItem(LANGUAGE, language)
  }

  /** The server that was last typed into the sign-in form. */
  static getCustomHost(): string | null {
    return localStorage.getItem(CUSTOM_HOST)
  }

  static setCustomHost(host: string): void {
    localStorage.setItem(CUSTOM_HOST, host)
  }
}
