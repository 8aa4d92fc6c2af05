// Whether the server in the sign-in form offers single sign-on. Only the last server asked for counts.
import { onScopeDispose, ref } from 'vue'
import { dispatch } from '#ui/state/store.ts'
import { getDefaultHostname, isValidHost } from '#ui/foundation/hosts.ts'
import { requestSSOData } from '#ui/login/engine/singleSignOn.ts'

export function useSsoAvailability() {
  const ssoEnabled = ref(false)
  let running: AbortController | null = null

  async function checkIfSsoIsAvailable(host: string): Promise<void> {
    running?.abort()
    const own = new AbortController()
    running = own
    const asked = host || getDefaultHostname()
    try {
      const providers = isValidHost(asked) ? await requestSSOData(asked, own) : []
      if (own.signal.aborted) return
      ssoEnabled.value = isValidHost(asked)
      await dispatch('setSSOProviders', providers)
    } catch {
      if (own.signal.aborted) return
      ssoEnabled.value = false
      await dispatch('setSSOProviders', [])
    }
  }

  onScopeDispose(() => running?.abort())
  return { ssoEnabled, checkIfSsoIsAvailable }
}
