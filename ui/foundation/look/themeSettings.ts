// The names of the looks: as the user chooses them, and as the body's class carries them.

export const ThemeSettingsEnum = {
  LIGHT: 'Light',
  DARK: 'Dark',
  NAVY_BLUE: 'Navy Blue',
  /** Follow the operating system. */
  DEFAULT: 'System Settings',
} as const
export type ThemeSetting = (typeof ThemeSettingsEnum)[keyof typeof ThemeSettingsEnum]

/** A look itself, never the wish to follow the system. */
export type SelectedTheme = Exclude<ThemeSetting, 'System Settings'>

export const Theme = {
  DEFAULT_LIGHT: 'theme-default-light',
  DEFAULT_DARK: 'theme-default-dark',
  DARK: 'theme-dark',
  NAVY_BLUE: 'theme-navyBlue',
} as const
export type Theme = (typeof Theme)[keyof typeof Theme]
