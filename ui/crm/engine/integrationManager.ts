// The one client of the PBX's service for CRMs. It shows nothing: its callers turn failures into notices.
import {
  CrmAuthErrorCode,
  CrmResource,
  type AuthStatusResponse,
  type CreateObjectPayload,
  type CreateObjectResponse,
  type CRMLoginCredentials,
  type DataModel,
  type EditObjectPayload,
  type EditObjectResponse,
  type GetLinkRequestData,
  type GetLinkResponse,
  type Integration,
  type ObjectData,
  type SearchAssociationResponse,
  type SearchBy,
  type SearchResult,
  type SetLinkRequestData,
} from '#ui/crm/crm.wire.ts'
import {
  readAssociations,
  readDataModels,
  readHits,
  readIntegrations,
  readLink,
  readObjectData,
  readReference,
} from '#ui/crm/engine/answers.ts'
import { IntegrationAuthStatus } from '#ui/crm/engine/integrationsStore.ts'
import { IntegrationManagerEvents, LoginPopups } from '#ui/crm/engine/loginPopups.ts'
import { servicePath } from '#ui/crm/engine/paths.ts'
import { ReadCache } from '#ui/crm/engine/readCache.ts'
import { membersOf, textOf } from '#ui/crm/records/looseValues.ts'
import { logger } from '#ui/foundation/logger.ts'
import type { OmniChannel } from '#ui/session/omniChannel.wire.ts'
import { ApiError, type ApiClient, type ApiRequest, type ApiResponse } from '#ui/session/rest/apiClient.ts'

export const CRM_CACHE_TTL_MS = 5 * 60_000
const SMS_SEARCH_CACHE_TTL_MS = 15 * 60_000
export const MIN_QUERY_LENGTH = 2
export const SEARCH_DELAY_MS = 300

/** `failed` tells "nothing is known" from "there is nothing". */
export type LinkableObjects = Pick<GetLinkResponse, 'objects'> & { failed?: true }

/** What a refusal says, without the request: that holds the password. */
export class CredentialLoginFailure extends Error {
  readonly statusCode: number | undefined
  readonly errorCode: string

  constructor(response: ApiResponse | undefined) {
    super('The sign-in to the CRM failed')
    this.statusCode = response?.status
    this.errorCode = codeOf(response)
  }
}

const codeOf = (response: ApiResponse | undefined) => textOf(membersOf(response?.data).error)

function demand(complaint: string, ...values: unknown[]): void {
  if (!values.every(Boolean)) throw new Error(complaint)
}

const failAs =
  (words: string) =>
  (error: unknown): never => {
    throw new Error(`${words} ${String(error)}`)
  }

const isDone = ({ status }: ApiResponse) => status === 204

export class IntegrationManager extends LoginPopups {
  static #instance: IntegrationManager | undefined
  /** The records that have an SMS conversation's number. This cache is here to be emptied with that of the links. */
  readonly smsSearchCache = new ReadCache<SearchResult[]>(SMS_SEARCH_CACHE_TTL_MS)
  readonly #links = new ReadCache<GetLinkResponse>(CRM_CACHE_TTL_MS)
  readonly #records = new ReadCache<ObjectData>(CRM_CACHE_TTL_MS)
  #apiClient: ApiClient | undefined
  #tenantCode = ''
  #session = new AbortController()
  #user = new AbortController()

  static getInstance(): IntegrationManager {
    return (IntegrationManager.#instance ??= new IntegrationManager())
  }

  private constructor() {
    super()
    setInterval(() => {
      for (const cache of [this.#links, this.#records, this.smsSearchCache]) cache.evictExpired()
    }, CRM_CACHE_TTL_MS)
  }

  /** Aborted when the link to the PBX has ended. */
  get sessionEnded(): AbortSignal {
    return this.#session.signal
  }

  /** Aborted when the user who is signed in now has left. What they save outlasts a lost link. */
  get userLeft(): AbortSignal {
    return this.#user.signal
  }

  endUser(): void {
    this.#user.abort()
    this.#user = new AbortController()
  }

  initialize(apiClient: ApiClient | undefined, tenantCode: string): void {
    this.#apiClient = apiClient
    this.#tenantCode = tenantCode
  }

  /** Neither what is kept nor what is being read reaches the next session. */
  override clearState(): void {
    super.clearState()
    this.#session.abort()
    this.#session = new AbortController()
    this.#apiClient = undefined
    for (const cache of [this.#links, this.#records, this.smsSearchCache]) cache.evictByPrefix()
  }

  async fetchActiveIntegrations(): Promise<Integration[]> {
    const { data } = await this.#send([CrmResource.INTEGRATIONS], {}, 'Failed to fetch active integrations.')
    return readIntegrations(data)
  }

  async checkIntegrationAuthStatus(integrationId: string): Promise<IntegrationAuthStatus> {
    demand('Missing integrationId!', integrationId)
    const failure = `${integrationId} auth status check failed.`
    const answer = await this.#send([integrationId, CrmResource.STATUS], {}, failure).catch(() => undefined)
    const { authorized } = membersOf(answer?.data)
    if (typeof authorized !== 'boolean') return IntegrationAuthStatus.AUTH_FAILED
    return authorized ? IntegrationAuthStatus.AUTHENTICATED : IntegrationAuthStatus.UNAUTHENTICATED
  }

  /** The address of the CRM's sign-in page; empty when the service gives none. */
  async fetchLoginURL(integrationId: string, clientType: 'desktop' | 'browser' = 'browser'): Promise<string> {
    demand('Missing integrationId!', integrationId)
    const request = { method: 'POST', params: { client_type: clientType }, data: {} } as const
    const failure = `Failed to fetch ${integrationId} login URL.`
    const answer = await this.#send([integrationId, CrmResource.LOGIN], request, failure).catch(
      () => undefined,
    )
    return textOf(membersOf(answer?.data).url)
  }

  async loginWithCredentials(integrationId: string, data: CRMLoginCredentials): Promise<AuthStatusResponse> {
    demand('integrationId parameter is required for loginWithCredentials', integrationId)
    demand('IntegrationManager not initialized - call initialize() with apiClient first', this.#apiClient)
    demand('At least one credential field must be provided', data.username.trim() || data.password.trim())
    const failure = `Failed to perform credential-based login for ${integrationId}.`
    const answer = await this.#send(
      [integrationId, CrmResource.LOGIN],
      { method: 'POST', data },
      failure,
    ).catch((error: unknown) => {
      throw new CredentialLoginFailure(error instanceof ApiError ? error.response : undefined)
    })
    return { authorized: membersOf(answer.data).authorized === true }
  }

  async logOutFromIntegration(integrationId: string): Promise<boolean> {
    demand('Missing integrationId!', integrationId)
    const failure = `Failed to log out from ${integrationId}.`
    const isOut = await this.#send([integrationId, CrmResource.LOGOUT], { method: 'POST' }, failure).then(
      isDone,
      () => false,
    )
    if (isOut) {
      this.clearLinkCache(integrationId)
      this.invalidateObjectDataCacheForIntegration(integrationId)
    }
    return isOut
  }

  async describeObjects(integrationId: string): Promise<DataModel[]> {
    demand('Missing integrationId!', integrationId)
    if (!this.#apiClient) return []
    return this.#send(
      [integrationId, CrmResource.DESCRIBE],
      {},
      `Failed to fetch ${integrationId} object descriptions.`,
    )
      .then(({ data }) => readDataModels(data))
      .catch(failAs(`Error fetching objects for ${integrationId}:`))
  }

  async searchLinkableObjects(
    integrationId: string,
    customer_id: string,
    conversation_id: string,
    channel: OmniChannel,
  ): Promise<LinkableObjects> {
    const key = [integrationId, customer_id, conversation_id, channel]
    demand('Missing required parameters!', ...key)
    const params = { customer_id, conversation_id, channel } satisfies GetLinkRequestData
    const failure = `Failed to search linkable objects for integration: ${integrationId}`
    return this.#links
      .cachedFetch(key, async () =>
        readLink((await this.#send([integrationId, CrmResource.LINK], { params }, failure)).data),
      )
      .catch(() => ({ objects: [], failed: true }))
  }

  async setObjectLink(
    integrationId: string,
    customer_id: string,
    conversation_id: string,
    channel: OmniChannel,
    id: string,
    type: string,
  ): Promise<boolean> {
    const data: SetLinkRequestData = { customer_id, conversation_id, channel, object: { id, type } }
    const failure = `Failed to set link for object: ${id} on integration: ${integrationId}.`
    // The request outlasts the page, since a window that is closing may put a link back.
    const request = { method: 'POST', data, keepalive: true } as const
    const isSet = await this.#send([integrationId, CrmResource.LINK], request, failure).then(
      isDone,
      failAs('Failed to set link'),
    )
    if (isSet) this.clearLinkCache(integrationId)
    return isSet
  }

  async deleteObjectLink(
    integrationId: string,
    conversation_id: string,
    channel: OmniChannel,
    objectName: string,
    objectId: string,
  ): Promise<boolean> {
    const request = { method: 'DELETE', params: { conversation_id, channel } } as const
    const failure = `Failed to delete object link for object: ${objectId} on integration: ${integrationId}.`
    const isDeleted = await this.#send([integrationId, CrmResource.LINK], request, failure).then(
      isDone,
      failAs('Failed to delete object link'),
    )
    if (isDeleted) {
      this.clearLinkCache(integrationId)
      this.invalidateObjectDataCache(integrationId, objectName, objectId)
    }
    return isDeleted
  }

  searchIntegration(
    integrationId: string,
    query: string,
    objects: readonly string[] = [],
    searchBy?: SearchBy,
  ): Promise<SearchResult[]> {
    const params = { object: objects, search_by: searchBy ?? '', q: query }
    return this.#send(
      [integrationId, CrmResource.SEARCH],
      { params },
      `Failed to perform search on ${integrationId}. Query: ${query}`,
    )
      .then(({ data }) => readHits(data))
      .catch(failAs(`Error fetching search results for ${integrationId}:`))
  }

  fetchObjectData(integrationId: string, objectName: string, id: string): Promise<ObjectData> {
    const failure = `Failed to fetch object data for ${objectName}:${id} in ${integrationId}.`
    return this.#records.cachedFetch([integrationId, objectName, id], async () => {
      const { data } = await this.#send(
        [integrationId, CrmResource.OBJECTS, objectName],
        { params: { id } },
        failure,
      )
      return readObjectData(data)
    })
  }

  /** The records that a reference field of a type may point at. */
  async searchAssociations(
    integrationId: string,
    object: string,
    field: string,
    q: string,
  ): Promise<SearchAssociationResponse[]> {
    demand('Missing parameter(s)!', integrationId, object, field, q)
    demand('Query must be at least 2 characters long!', q.length >= MIN_QUERY_LENGTH)
    const failure = `Failed to fetch associations for ${object} in ${integrationId}. Query: ${q}`
    return this.#send([integrationId, CrmResource.ASSOCIATIONS], { params: { object, field, q } }, failure)
      .then(({ data }) => readAssociations(data))
      .catch(failAs(`Error fetching associations for ${object} in ${integrationId}:`))
  }

  async createObject(
    integrationId: string,
    type: string,
    data: CreateObjectPayload,
  ): Promise<CreateObjectResponse> {
    demand('Missing parameter(s)!', integrationId, type, data)
    const failure = `Failed to create ${type} in ${integrationId}.`
    const answer = await this.#send(
      [integrationId, CrmResource.OBJECTS, type],
      { method: 'POST', data, signal: this.#user.signal },
      failure,
    ).catch(failAs(`Failed to create object ${type} in ${integrationId}:`))
    this.clearLinkCache(integrationId)
    return readReference(answer.data, { type })
  }

  async editObject(
    integrationId: string,
    type: string,
    data: EditObjectPayload,
    id: string,
  ): Promise<EditObjectResponse> {
    demand('Missing parameter(s)!', integrationId, type, data, id)
    const request = { method: 'PUT', params: { id }, data, signal: this.#user.signal } as const
    const failure = `Failed to update ${type} with id: ${id} in ${integrationId}.`
    const answer = await this.#send([integrationId, CrmResource.OBJECTS, type], request, failure).catch(
      failAs(`Failed to update object ${type} in ${integrationId}:`),
    )
    this.invalidateObjectDataCache(integrationId, type, id)
    this.clearLinkCache(integrationId)
    return readReference(answer.data, { id, type })
  }

  clearLinkCache(integrationId: string): void {
    this.#links.evictByPrefix(integrationId)
    this.smsSearchCache.evictByPrefix(integrationId)
  }

  invalidateObjectDataCache(integrationId: string, objectName: string, objectId: string): void {
    this.#records.evictByPrefix(integrationId, objectName, objectId)
  }

  invalidateObjectDataCacheForIntegration(integrationId: string): void {
    this.#records.evictByPrefix(integrationId)
  }

  async #send(
    path: [string, ...string[]],
    request: Omit<ApiRequest, 'url'>,
    failure: string,
  ): Promise<ApiResponse> {
    const { signal = this.#session.signal } = request
    try {
      if (!this.#apiClient) throw new Error('IntegrationManager not initialized')
      const url = servicePath(this.#tenantCode, path)
      const response = await this.#apiClient.request({ ...request, url, signal })
      signal.throwIfAborted()
      logger.crm.debug(`${request.method ?? 'GET'} ${url}: ${response.status}`)
      return response
    } catch (error) {
      if (signal.aborted) throw error
      logger.crm.warn(failure, { error: String(error) })
      // A 404 says that the CRM is gone, but below "objects" it may be only a record.
      if (error instanceof ApiError && error.response?.status === 404 && path.length === 2)
        this.emitter.emit(IntegrationManagerEvents.INTEGRATION_MISSING, path[0])
      // A wrong password is refused with the same code, but ends no sign-in.
      if (
        error instanceof ApiError &&
        codeOf(error.response) === CrmAuthErrorCode.UNAUTHORIZED_USER &&
        path[1] !== CrmResource.LOGIN
      )
        this.emitter.emit(IntegrationManagerEvents.SIGN_IN_ENDED, path[0])
      throw error
    }
  }
}
