// What the host's other windows need of this one: who is signed in, and the theme.
import { onScopeDispose, watch, watchEffect } from 'vue'
import type { DesktopAPI } from '#host/types/desktopApi.ts'
import { desktopAPI } from '#ui/foundation/desktop.ts'
import { i18n } from '#ui/foundation/internationalisation.ts'
import { plainContact, plainCopy } from '#ui/shell/home/plainCopy.ts'
import { store } from '#ui/state/store.ts'

function syncFeedbackBootstrapAndAuth(host: DesktopAPI): void {
  const { currentUser, corvaneInfo, edition, socket } = store.state
  const isReady = !!currentUser.user_id && !!corvaneInfo
  host.notifyAuthStateChanged(isReady)
  if (!isReady) return
  host.updateFeedbackBootstrap({
    currentUser: { ...plainContact(currentUser) },
    corvaneInfo: Object.fromEntries(Object.entries(plainCopy(corvaneInfo))),
    edition: edition ?? 0,
    serverIp: socket.serverIp,
    language: i18n.locale.value,
  })
}

export function useHostFeed(): void {
  const host = desktopAPI
  if (!host) return
  watchEffect(() => syncFeedbackBootstrapAndAuth(host))
  onScopeDispose(() => host.notifyAuthStateChanged(false))
  watch(
    () => store.state.preferences.selectedTheme,
    (theme) => {
      if (!theme) return
      host.updateCallStackTheme(theme)
      host.updateLogViewerTheme(theme)
      host.updateFeedbackPopupTheme(theme)
    },
    { immediate: true },
  )
}
