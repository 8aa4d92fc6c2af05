// The look of the tenant that signed in at a server last, from the moment that the form points to that server.
import { useDebounceFn } from '@vueuse/core'
import { watch } from 'vue'
import { removeCustomBrandingStyle } from '#ui/foundation/look/tenantStyle.ts'
import { pageStorage } from '#ui/foundation/pageStorage.ts'
import { store } from '#ui/state/store.ts'
import { sha256Hex } from '#ui/foundation/signIn/authCrypto.ts'
import { SocketState } from '#ui/state/session/socket.ts'
import { engine } from '#ui/state/engines/engines.ts'

const INPUT_DEBOUNCE_DELAY = 300

async function applyBranding(serverIp: string): Promise<void> {
  const tenantCode = pageStorage.getItem(`tc${await sha256Hex(serverIp)}`)
  const { socket } = store.state
  // Meanwhile the user may have typed on, or signed in: then the PBX has said what holds.
  if (tenantCode && serverIp === socket.serverIp && socket.socketState !== SocketState.AUTHORIZED)
    engine('branding').applyCustomBrandingStyle(serverIp, tenantCode)
}

export function useTenantStyle(): void {
  const change = useDebounceFn(applyBranding, INPUT_DEBOUNCE_DELAY)
  if (store.state.socket.serverIp) void applyBranding(store.state.socket.serverIp)
  watch(
    () => store.state.socket.serverIp,
    (serverIp) => {
      if (!serverIp) return
      // The other server's style goes without a delay: a quick sign-in would find it, or lose its own.
      removeCustomBrandingStyle()
      void change(serverIp)
    },
  )
}
