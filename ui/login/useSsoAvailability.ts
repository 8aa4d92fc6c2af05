// Whether the server in the sign-in form offers single sign-on. Only the last server asked for counts.
import { computed, onScopeDispose, ref } from 'vue'
import { dispatch } from '#ui/state/store.ts'
import { getDefaultHostname, isValidHost } from '#ui/foundation/signIn/hosts.ts'
import { NoResponseError, requestSSOData } from '#ui/login/engine/singleSignOn.ts'

export type SsoCheck = 'no-server' | 'asking' | 'answered' | 'no-answer' | 'unusable-answer'

export function useSsoAvailability() {
  const ssoCheck = ref<SsoCheck>('asking')
  let running: AbortController | null = null

  /** Forgets the last answer, which was about another server. */
  function forgetSsoCheck(): void {
    running?.abort()
    ssoCheck.value = 'asking'
  }

  async function checkIfSsoIsAvailable(host: string): Promise<void> {
    running?.abort()
    const own = new AbortController()
    running = own
    const asked = host || getDefaultHostname()
    try {
      const providers = isValidHost(asked) ? await requestSSOData(asked, own) : []
      if (own.signal.aborted) return
      ssoCheck.value = isValidHost(asked) ? 'answered' : 'no-server'
      await dispatch('setSSOProviders', providers)
    } catch (error) {
      if (own.signal.aborted) return
      ssoCheck.value = error instanceof NoResponseError ? 'no-answer' : 'unusable-answer'
      await dispatch('setSSOProviders', [])
    }
  }

  onScopeDispose(() => running?.abort())
  const ssoEnabled = computed(() => ssoCheck.value === 'answered')
  return { ssoCheck, ssoEnabled, checkIfSsoIsAvailable, forgetSsoCheck }
}
