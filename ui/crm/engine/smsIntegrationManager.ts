// The link of an SMS conversation to a CRM's record. It lies on the conversation, and the SMS server changes it.
import type { ObjectReference, SearchResult } from '#ui/crm/crm.wire.ts'
import { IntegrationManager, type LinkableObjects } from '#ui/crm/engine/integrationManager.ts'
import { useIntegrationsStore } from '#ui/crm/engine/integrationsStore.ts'
import type { LinkChannel, TitledRecord } from '#ui/crm/engine/linkChannels.ts'
import { isSameRecord } from '#ui/crm/records/hits.ts'
import { clearSmsCrmTitle, composeCrmTitle } from '#ui/sms/engine/crmTitles.ts'
import { changeLink } from '#ui/sms/engine/linkChange.ts'
import { SMS_MULTIPLE_MATCH_OBJECT_ID, SmsContactSource } from '#ui/sms/sms.wire.ts'
import { store } from '#ui/state/store.ts'

const base = IntegrationManager.getInstance()

export class SmsIntegrationManager implements LinkChannel {
  readonly #integrationId: string
  readonly #conversationId: string

  constructor(integrationId: string, conversationId: string) {
    this.#integrationId = integrationId
    this.#conversationId = conversationId
  }

  get revision(): string {
    return JSON.stringify(this.#entries)
  }

  /** The linked record, or else those that have the conversation's number. */
  async read(): Promise<LinkableObjects> {
    const entries = this.#entries
    if (entries.length === 0 || entries.some(({ object_id }) => object_id === SMS_MULTIPLE_MATCH_OBJECT_ID))
      return base.smsSearchCache
        .cachedFetch([this.#integrationId, this.#conversationId], () => this.#searchNumber())
        .then(
          (hits) => ({ objects: hits.map((hit) => ({ ...hit, unlinked: true })) }),
          () => ({ objects: [], failed: true }),
        )
    const objects = entries.map(({ object_id, object_type, name, company }) => ({
      id: object_id ?? '',
      type: object_type ?? '',
      title: name || company,
      emails: [],
      phones: [],
      last_modified_timestamp: 0,
      unlinked: false,
    }))
    return { objects }
  }

  link({ id, type, title }: TitledRecord): Promise<boolean> {
    return this.#update(id, { objectId: id, objectType: type, name: title })
  }

  /** The conversation is named by the link, so a renamed record is linked by its new name. */
  async linkResolved(record: TitledRecord): Promise<boolean> {
    const hits = await this.#searchNumber().catch(() => [])
    const found = hits.find((hit) => isSameRecord(hit, record) && hit.title)
    return this.link(found ?? { ...record, title: (await this.#titleOf(record)) || record.title })
  }

  /**
   * Makes a record's title from its fields. Only searches tell titles, and the one by the conversation's number misses
   * a record without that number.
   */
  async #titleOf({ id, type }: ObjectReference): Promise<string> {
    const model = useIntegrationsStore().getDataModel(this.#integrationId, type)
    const data = await base.fetchObjectData(this.#integrationId, type, id).catch(() => ({}))
    return model ? composeCrmTitle(model.fields, data) : ''
  }

  unlink({ id }: ObjectReference): Promise<boolean> {
    return this.#update(id, {})
  }

  get #entries() {
    return (this.#conversation?.contact_info ?? []).filter(
      ({ source, provider_id, object_id }) =>
        source === SmsContactSource.CRM && provider_id === this.#integrationId && object_id,
    )
  }

  get #conversation() {
    return store.getters['sms/getConversation'](this.#conversationId)
  }

  async #searchNumber(): Promise<SearchResult[]> {
    const number = this.#conversation?.remote_number
    return number ? base.searchIntegration(this.#integrationId, number, [], 'phones') : []
  }

  async #update(
    recordId: string,
    fields: { objectId?: string; objectType?: string; name?: string },
  ): Promise<boolean> {
    const [sessionId, providerId] = [this.#conversationId, this.#integrationId]
    await changeLink({ sessionId, source: SmsContactSource.CRM, providerId, ...fields })
    base.clearLinkCache(providerId)
    clearSmsCrmTitle(providerId, recordId)
    return true
  }
}
