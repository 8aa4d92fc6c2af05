// Whose an outside number is: the newest record of the user's CRMs, or else of the PBX's contact book.
import { ContactSource } from '#ui/calls/callHistory.wire.ts'
import type { ContactMatch } from '#ui/calls/engine/records/contactMatch.ts'
import { ContactService } from '#ui/contacts/engine/contactService.ts'
import { fullNameOf } from '#ui/contacts/records/externalContact.ts'
import { IntegrationManager } from '#ui/crm/engine/integrationManager.ts'
import { useIntegrationsStore } from '#ui/crm/engine/integrationsStore.ts'
import { logger } from '#ui/foundation/logger.ts'

/** Null when nobody has the number, and when the search fails. */
export async function matchContactByNumber(phoneNumber: string): Promise<ContactMatch | null> {
  const { sessionEnded } = IntegrationManager.getInstance()
  try {
    const match = await fetchCRMMatch(phoneNumber)
    return sessionEnded.aborted ? null : (match ?? (await fetchPLMMatch(phoneNumber)))
  } catch (error) {
    logger.app.warn('Failed to match contact by number', { phoneNumber, error: String(error) })
    return null
  }
}

async function fetchCRMMatch(phoneNumber: string): Promise<ContactMatch | null> {
  const searches = useIntegrationsStore().connectedIntegrations.map(async ({ id: integrationId }) => {
    try {
      const hits = await IntegrationManager.getInstance().searchIntegration(
        integrationId,
        phoneNumber,
        [],
        'phones',
      )
      return hits.filter(({ title }) => title).map((hit) => ({ ...hit, integrationId }))
    } catch (error) {
      logger.app.warn(`CRM search failed for integration ${integrationId}`, { error: String(error) })
      return []
    }
  })
  const hit = newest((await Promise.all(searches)).flat(), (one) => one.last_modified_timestamp)
  if (!hit) return null
  const { title: name, id: contactId, integrationId, type: objectType } = hit
  return { name, source: ContactSource.CRM, contactId, integrationId, objectType }
}

async function fetchPLMMatch(phoneNumber: string): Promise<ContactMatch | null> {
  const { contacts } = await ContactService.getInstance().searchContactsByField('phone', phoneNumber)
  const contact = newest(
    contacts.filter((one) => fullNameOf(one)),
    (one) => one.updated_date_time || 0,
  )
  return contact ? { name: fullNameOf(contact), source: ContactSource.PLM, contactId: contact.id } : null
}

/** The first among equals. */
const newest = <Entry>(entries: Entry[], timeOf: (entry: Entry) => number): Entry | undefined =>
  entries.toSorted((one, other) => timeOf(other) - timeOf(one))[0]
