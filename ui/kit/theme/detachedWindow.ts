// The look of the pages beside the main one: they know no store, only the name of the theme.
import { applyEditionColour } from '#ui/foundation/look/branding.ts'
import { Theme } from '#ui/foundation/look/themeSettings.ts'
import { resolveThemeClass } from '#ui/kit/theme/resolveThemeClass.ts'

/** `theme` is a saved setting, "System Settings" among them. */
export function applyDetachedWindowTheme(theme: string): void {
  const body = document.getElementById('appbody')
  body?.classList.remove(...Object.values(Theme))
  body?.classList.add(resolveThemeClass(theme))
  applyEditionColour()
  // This colour stood in for the theme until the theme was known.
  document.documentElement.style.removeProperty('background-color')
}
