// Adds the engine of CRMs to the page.
import {
  clearConferenceMatchCache,
  matchAllParkedCalls,
  matchConferenceParticipant,
  matchParkedCallContact,
  shouldMatchParkedCalls,
} from '#ui/crm/engine/callMatches.ts'
import { IntegrationManager } from '#ui/crm/engine/integrationManager.ts'
import { useIntegrationsStore } from '#ui/crm/engine/integrationsStore.ts'
import { matchContactByNumber } from '#ui/crm/engine/matching.ts'
import { onEnd } from '#ui/foundation/endings.ts'
import { registerEngine } from '#ui/state/engines/engines.ts'
import { pinia } from '#ui/state/pinia.ts'

const manager = IntegrationManager.getInstance()

export const integrations = {
  get activeIntegrations() {
    return useIntegrationsStore(pinia).activeIntegrations
  },
  get hasMatchedParkedCalls() {
    return shouldMatchParkedCalls()
  },
  dataModelsOf: (integrationId: string) =>
    useIntegrationsStore(pinia).getIntegrationObjectDescription(integrationId),
  fetchObjectData: manager.fetchObjectData.bind(manager),
  matchContactByNumber,
  matchAllParkedCalls,
  matchParkedCallContact,
  matchConferenceParticipant,
  clearConferenceMatchCache,
  handleWindowClosed: (integrationId: string) => manager.handleWindowClosed(integrationId),
}

registerEngine('integrations', integrations)
onEnd('link', () => manager.clearState())
onEnd('link', () => manager.closeLoginPopup())
onEnd('user', () => manager.endUser())
