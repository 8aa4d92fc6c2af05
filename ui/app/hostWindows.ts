// Keeps the program's other windows in the look and language of the main one, and tells About what it shows.
import { onMounted, onUnmounted, watch } from 'vue'
import type { AboutRequestPayload } from '#host/types/windows.ts'
import { desktopAPI } from '#ui/foundation/desktop.ts'
import { i18n } from '#ui/foundation/internationalisation.ts'
import { store } from '#ui/state/store.ts'

/** Has the other windows follow this page. It is for the root component, in the desktop program. */
export function useHostWindows(): void {
  const theme = () => document.body.className
  const themeWatch = new MutationObserver(() => desktopAPI?.broadcastTheme(theme()))

  onMounted(() => {
    themeWatch.observe(document.body, { attributeFilter: ['class'] })
    desktopAPI?.onAboutRequested(() =>
      desktopAPI?.openAbout({ ...aboutFacts(), theme: theme(), language: i18n.locale.value }),
    )
  })
  onUnmounted(() => {
    themeWatch.disconnect()
    desktopAPI?.offAboutRequested()
  })
  watch(i18n.locale, (language) => desktopAPI?.broadcastLanguage(language))
}

/** Plain copies: the bridge takes no reactive records. */
function aboutFacts(): Pick<AboutRequestPayload, 'corvaneInfo' | 'softbrand'> {
  const { corvaneInfo, softbrand, socket } = store.state
  return {
    corvaneInfo: corvaneInfo && {
      version: corvaneInfo.version,
      api_version: corvaneInfo.api_version,
      cvproxy_commit: corvaneInfo.cvproxy_commit,
      multi_tenant: corvaneInfo.multi_tenant,
      serverIp: socket.serverIp,
    },
    softbrand: softbrand && {
      companyName: softbrand.companyName ?? '',
      companyPage: softbrand.companyPage ?? '',
      helpPage: softbrand.helpPage ?? '',
      changelogLink: softbrand.changelogLink ?? '',
      logo: softbrand.logo ?? '',
    },
  }
}
