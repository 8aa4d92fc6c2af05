// Signs the user in to one CRM, on its own page or by password, and out again.
import { computed, ref, watch } from 'vue'
import {
  CREDENTIAL_AUTH_METHODS,
  CrmAuthErrorCode,
  URL_AUTH_METHODS,
  type CRMLoginCredentials,
  type Integration,
} from '#ui/crm/crm.wire.ts'
import { CredentialLoginFailure, type IntegrationManager } from '#ui/crm/engine/integrationManager.ts'
import { IntegrationAuthStatus, useIntegrationsStore } from '#ui/crm/engine/integrationsStore.ts'
import { fetchAndStoreSingleActiveCRMIntegrationStatus, storeAuthStatus } from '#ui/crm/engine/loaders.ts'
import { isDesktop } from '#ui/foundation/desktop.ts'
import { t, type MessageKey } from '#ui/foundation/internationalisation.ts'
import { logger } from '#ui/foundation/logger.ts'
import { toast } from '#ui/kit/feedback/toast.ts'

const CONNECTION_FAILED = 'preferences.crm-connection-failed'

function explain(error: unknown): MessageKey {
  if (!(error instanceof CredentialLoginFailure)) return CONNECTION_FAILED
  const { statusCode, errorCode } = error
  if (statusCode === 401 || errorCode === CrmAuthErrorCode.UNAUTHORIZED_USER)
    return 'preferences.crm-invalid-credentials'
  const isPassing =
    statusCode === 500 ||
    statusCode === 502 ||
    errorCode === CrmAuthErrorCode.INTERNAL_ERROR ||
    errorCode === CrmAuthErrorCode.UNEXPECTED_PROVIDER_RESPONSE
  return isPassing ? 'preferences.crm-login-try-again' : CONNECTION_FAILED
}

export function useConnection(manager: IntegrationManager, { id, auth_method }: Integration) {
  const crms = useIntegrationsStore()
  const isConnected = computed(
    () => crms.getIntegrationAuthStatus(id) === IntegrationAuthStatus.AUTHENTICATED,
  )
  const usesOwnPage = URL_AUTH_METHODS.includes(auth_method)
  const failure = ref<MessageKey>()
  const isBusy = ref(false)
  const isAskingForPassword = ref(false)
  watch(isConnected, () => (isAskingForPassword.value = false))

  async function whileBusy(work: () => Promise<void>): Promise<void> {
    if (isBusy.value) return
    failure.value = undefined
    isBusy.value = true
    await work()
    isBusy.value = false
  }

  async function signInOnOwnPage(): Promise<void> {
    // The open page will report on the channel that it was given: a second sign-in would replace that.
    if (manager.focusLoginPopup(id)) return
    const popup = isDesktop ? undefined : manager.createLoginPopup(id)
    try {
      const url = await manager.fetchLoginURL(id, isDesktop ? 'desktop' : 'browser')
      manager.openLoginURLInNewWindow(url, id, popup)
      const state = new URL(url).searchParams.get('state')
      if (state && !isDesktop) manager.saveBroadcastChannel(id, new BroadcastChannel(state))
    } catch (error) {
      logger.crm.warn(`Failed to open the sign-in page of ${id}.`, { error: String(error) })
      popup?.close()
      failure.value = CONNECTION_FAILED
    }
  }

  async function signInWith(credentials: CRMLoginCredentials): Promise<void> {
    const { sessionEnded } = manager
    try {
      const { authorized } = await manager.loginWithCredentials(id, credentials)
      storeAuthStatus(
        id,
        authorized ? IntegrationAuthStatus.AUTHENTICATED : IntegrationAuthStatus.UNAUTHENTICATED,
      )
      if (!authorized) failure.value = CONNECTION_FAILED
    } catch (error) {
      failure.value = explain(error)
      if (!sessionEnded.aborted) toast.error(t(failure.value))
    }
  }

  return {
    isConnected,
    usesOwnPage,
    failure,
    isBusy,
    isAskingForPassword,
    connect: async (): Promise<void> => {
      if (usesOwnPage) return whileBusy(signInOnOwnPage)
      isAskingForPassword.value = CREDENTIAL_AUTH_METHODS.includes(auth_method)
      failure.value = isAskingForPassword.value ? undefined : CONNECTION_FAILED
    },
    submit: (credentials: CRMLoginCredentials) => whileBusy(() => signInWith(credentials)),
    disconnect: () =>
      whileBusy(async () => {
        // The new status is stored before the CRM is asked for it, or the user would be told that the sign-in has ended, as
        // wanted.
        if (await manager.logOutFromIntegration(id))
          crms.setIntegrationAuthStatus(id, IntegrationAuthStatus.UNAUTHENTICATED)
        await fetchAndStoreSingleActiveCRMIntegrationStatus(id)
      }),
  }
}
