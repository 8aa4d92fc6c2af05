// Brings up the services of the PBX's REST API after the sign-in, and says when views may use them.
import { onScopeDispose, provide } from 'vue'
import { ContactService } from '#ui/contacts/engine/contactService.ts'
import { initContactService, loadContactConfig } from '#ui/contacts/engine/startUp.ts'
import { IntegrationManager } from '#ui/crm/engine/integrationManager.ts'
import { initCRMManagerAndFetchIntegrations } from '#ui/crm/engine/startUp.ts'
import { initMetrics } from '#ui/shell/home/dashboardFeed.ts'
import { APIServiceLogger } from '#ui/foundation/log/apiLogger.ts'
import { startRestSession } from '#ui/session/rest/restSession.ts'
import { authServiceKey, contactServiceKey, crmManagerKey, useService } from '#ui/session/rest/services.ts'
import { commit } from '#ui/state/store.ts'

/** The signal tells of the session's end, for a step that has something to undo. */
type RestStep = (ended: AbortSignal) => unknown

/** The steps run one after the other, once the REST login is over. A new service is a line here. */
const restSteps: readonly RestStep[] = [
  initContactService,
  loadContactConfig,
  initCRMManagerAndFetchIntegrations,
  initMetrics,
]

/** A step that fails keeps neither the later ones nor the views waiting. */
export async function runRestSteps(steps: readonly RestStep[], ended: AbortSignal): Promise<void> {
  for (const step of steps) {
    try {
      await step(ended)
    } catch (error) {
      APIServiceLogger.error('A service could not be started:', error)
    }
    if (ended.aborted) return
  }
  commit('SET_FIELDS', { apiServicesReady: true })
}

export function useRestStartUp(): void {
  provide(contactServiceKey, ContactService.getInstance())
  provide(crmManagerKey, IntegrationManager.getInstance())
  const end = new AbortController()
  const { loginEnded, stop } = startRestSession(
    useService(authServiceKey),
    // Views then say that they get nothing, in place of loading for ever.
    () => void runRestSteps([initContactService], end.signal),
  )
  const askAnew = () => commit('SET_FIELDS', { apiServicesReady: false })
  void runRestSteps([() => loginEnded, askAnew, ...restSteps], end.signal)
  onScopeDispose(() => {
    end.abort()
    stop()
  })
}
