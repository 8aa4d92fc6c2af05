// The look of the tenant that signed in at a server last, from the moment that the form points to that server.
import { useDebounceFn } from '@vueuse/core'
import { watch } from 'vue'
import { removeCustomBrandingStyle } from '#ui/state/root/configuration.ts'
import { store } from '#ui/state/store.ts'
import { sha256Hex } from '#ui/foundation/authCrypto.ts'
import { engine } from '#ui/state/engines/engines.ts'

const INPUT_DEBOUNCE_DELAY = 300

async function applyBranding(serverIp: string): Promise<void> {
  const tenantCode = localStorage.getItem(`tc${await sha256Hex(serverIp)}`)
  // Meanwhile the user may have typed on.
  if (tenantCode && serverIp === store.state.socket.serverIp)
    engine('branding')?.applyCustomBrandingStyle(serverIp, tenantCode)
}

export function useTenantStyle(): void {
  const change = useDebounceFn((serverIp: string) => {
    removeCustomBrandingStyle()
    return applyBranding(serverIp)
  }, INPUT_DEBOUNCE_DELAY)
  if (store.state.socket.serverIp) void applyBranding(store.state.socket.serverIp)
  watch(
    () => store.state.socket.serverIp,
    (serverIp) => {
      if (serverIp) void change(serverIp)
    },
  )
}
