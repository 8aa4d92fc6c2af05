// The link of an SMS conversation to a CRM's record. It lies on the conversation, and the SMS server changes it.
import type { ObjectReference, SearchResult } from '#ui/crm/crm.wire.ts'
import { IntegrationManager, type LinkableObjects } from '#ui/crm/engine/integrationManager.ts'
import type { LinkChannel, TitledRecord } from '#ui/crm/engine/linkChannels.ts'
import { isSameRecord } from '#ui/crm/records/hits.ts'
import { clearSmsCrmTitle } from '#ui/sms/engine/crmTitles.ts'
import { SMSEventsInternal } from '#ui/sms/engine/emitter.ts'
import { SmsAPI } from '#ui/sms/engine/smsApi.ts'
import { SMS_MULTIPLE_MATCH_OBJECT_ID, SmsContactSource } from '#ui/sms/sms.wire.ts'
import { store } from '#ui/state/store.ts'

/** The SMS server drops an update that it finds invalid, without a word. */
const BRIDGE_TIMEOUT_MS = 10_000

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

  /** The conversation is named by the link, and only a search tells a record's title. */
  async linkResolved(record: TitledRecord): Promise<boolean> {
    const hits = await this.#searchNumber().catch(() => [])
    return this.link(hits.find((hit) => isSameRecord(hit, record) && hit.title) ?? record)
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
    await bridgePromise(sessionId, (actionId) =>
      SmsAPI.updateConversationContact({
        sessionId,
        source: SmsContactSource.CRM,
        providerId,
        actionId,
        ...fields,
      }),
    )
    base.clearLinkCache(providerId)
    clearSmsCrmTitle(providerId, recordId)
    return true
  }
}

/** Sends one request through `fire`, and waits for the answer that carries its action id. */
async function bridgePromise(conversationId: string, fire: (actionId: string) => void): Promise<void> {
  const ownId = crypto.randomUUID()
  const isOwn = ({ sessionId, actionId }: { sessionId: string; actionId?: string }) =>
    sessionId === conversationId && actionId === ownId
  const { promise, resolve, reject } = Promise.withResolvers<undefined>()
  const fail = (words: string) => reject(new Error(`SmsIntegrationManager: ${words}`))
  const listeners = [
    SmsAPI.emitter.on(SMSEventsInternal.CONVERSATION_CONTACT_UPDATED, (change) => {
      if (isOwn(change)) resolve(undefined)
    }),
    SmsAPI.emitter.on(SMSEventsInternal.CONVERSATION_CONTACT_UPDATE_FAILED, (refusal) => {
      if (isOwn(refusal)) fail(`link failed (errorCode=${String(refusal.errorCode)})`)
    }),
  ]
  const timer = setTimeout(
    fail,
    BRIDGE_TIMEOUT_MS,
    `bridge timed out for session ${conversationId} after ${BRIDGE_TIMEOUT_MS}ms`,
  )
  try {
    fire(ownId)
    await promise
  } finally {
    clearTimeout(timer)
    for (const off of listeners) off()
  }
}
