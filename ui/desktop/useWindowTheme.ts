// Gives one of the host's small windows the named theme, and without one the system's, as that changes.
import { usePreferredDark } from '@vueuse/core'
import { watchEffect } from 'vue'
import { applyDetachedWindowTheme } from '#ui/kit/theme/detachedWindow.ts'

export function useWindowTheme(theme?: () => string | undefined): void {
  const isDark = usePreferredDark()
  watchEffect(() => applyDetachedWindowTheme(theme?.() || (isDark.value ? 'Dark' : 'Light')))
}
