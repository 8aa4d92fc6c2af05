// Finds whose an outside number is: the newest record of the user's CRMs, or else of the PBX's contact book.
import { promiseTimeout } from '@vueuse/core'
import { ContactSource } from '#ui/calls/callHistory.wire.ts'
import type { ContactMatch } from '#ui/calls/engine/records/contactMatch.ts'
import { ContactService } from '#ui/contacts/engine/contactService.ts'
import { fullNameOf } from '#ui/contacts/records/externalContact.ts'
import type { SearchResult } from '#ui/crm/crm.wire.ts'
import { IntegrationManager } from '#ui/crm/engine/integrationManager.ts'
import { useIntegrationsStore } from '#ui/crm/engine/integrationsStore.ts'
import { logger } from '#ui/foundation/logger.ts'

/** How long the contact book's answer waits for one of a CRM, which goes before it. */
const CRM_HEAD_START_MS = 2000
const CRM_TIMEOUT_MS = 15_000

type Hit = SearchResult & { integrationId: string }

/** Null when nobody has the number, and when the search fails. */
export async function matchContactByNumber(phoneNumber: string): Promise<ContactMatch | null> {
  const { sessionEnded } = IntegrationManager.getInstance()
  try {
    const searches = searchCRMs(phoneNumber)
    const answersWithin = (ms: number) =>
      fetchCRMMatch(
        searches.map((search) => Promise.race([search, promiseTimeout(ms).then((): Hit[] => [])])),
      )
    const book = fetchPLMMatch(phoneNumber)
    // A failure of the contact book counts only where its answer is awaited.
    book.catch(() => undefined)
    const match =
      (await answersWithin(CRM_HEAD_START_MS)) ?? (await book) ?? (await answersWithin(CRM_TIMEOUT_MS))
    return sessionEnded.aborted ? null : match
  } catch (error) {
    logger.app.warn('Failed to match contact by number', { phoneNumber, error: String(error) })
    return null
  }
}

const searchCRMs = (phoneNumber: string): Promise<Hit[]>[] =>
  useIntegrationsStore().connectedIntegrations.map(async ({ id: integrationId }) => {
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

async function fetchCRMMatch(searches: Promise<Hit[]>[]): Promise<ContactMatch | null> {
  const hits = (await Promise.all(searches)).flat()
  const hit = newest(hits, (one) => one.last_modified_timestamp)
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

/** The newest entry, or the first of several that are equally new. */
const newest = <Entry>(entries: Entry[], timeOf: (entry: Entry) => number): Entry | undefined =>
  entries.toSorted((one, other) => timeOf(other) - timeOf(one))[0]
