// The one client of the PBX's contact book: contacts, their links to conversations, and imports.
import {
  CONTACTS_PATH,
  ContactScope,
  RemoteCsvJobStatusEnum,
  type ContactActivitiesResponse,
  type ContactFields,
  type ContactLink,
  type ContactLinkSummary,
  type ContactsConfigResponse,
  type ContactType,
  type CsvTemplateResponse,
  type ExternalContact,
  type ExternalContactsResponse,
  type LinkedConversation,
  type MergeRequest,
  type SearchedField,
  type UploadCsvResponse,
} from '#ui/contacts/contacts.wire.ts'
import {
  idSegment,
  readActivities,
  readConfig,
  readJobsPage,
  readLink,
  readTemplate,
  readUpload,
  REQUEST_ABORTED,
  serverMessage,
  validateLinkParams,
} from '#ui/contacts/engine/contactRequests.ts'
import { useExternalContactsStore } from '#ui/contacts/engine/externalContacts.ts'
import { CsvJobItemKind, readCsvJobs, type RemoteCsvJob } from '#ui/contacts/records/csvJobs.ts'
import { readContact, readContacts } from '#ui/contacts/records/externalContact.ts'
import { toError } from '#ui/foundation/checks.ts'
import { onEnd } from '#ui/foundation/endings.ts'
import { FileStatus } from '#ui/foundation/values/fileStatus.ts'
import { APIServiceLogger } from '#ui/foundation/log/apiLogger.ts'
import type { ApiClient, ApiRequest } from '#ui/session/rest/apiClient.ts'

const DEFAULT_LIMIT = 50

export interface ContactQuery {
  filters?: { search?: string }
  offset?: number
  limit?: number
  scope?: ContactScope
  departmentIds?: readonly string[]
  orderby?: string
  /** 1 ascending, 0 descending. */
  sort?: 0 | 1
  signal?: AbortSignal
}

export interface ActivityQuery {
  /** The activity's time from which to go on; 0 for the first page. */
  date?: number
  limit?: number
  /** Asks for the activities after `date`, not for those before. */
  newer_tickets?: boolean
  search?: string
  signal?: AbortSignal
}

/**
 * The client of the contact book. Every operation waits for `initialize`. One that fails has the underlying error as
 * its `cause`: see `refusalStatus`.
 */
export class ContactService {
  static #instance: ContactService | undefined
  readonly #ready = Promise.withResolvers<undefined>()
  #client: ApiClient | undefined
  #tenantCode = ''
  #session = new AbortController()

  static getInstance(): ContactService {
    return (ContactService.#instance ??= new ContactService())
  }

  initialize(client: ApiClient | undefined, tenantCode: string): void {
    this.#client = client
    this.#tenantCode = tenantCode
    this.#ready.resolve(undefined)
  }

  ensureInitialized(): Promise<void> {
    return this.#ready.promise
  }

  /** Cancels all requests, so that no answer reaches the next user. */
  clearState(): void {
    this.#session.abort()
    this.#session = new AbortController()
  }

  async getExternalContacts(query: ContactQuery = {}): Promise<ExternalContactsResponse> {
    const { filters, offset = 0, limit = DEFAULT_LIMIT, scope, departmentIds, orderby, sort, signal } = query
    const params = {
      offset,
      limit,
      search: filters?.search?.trim() || undefined,
      scope: scope === ContactScope.ALL ? undefined : scope,
      department_id: departmentIds,
      orderby: orderby || undefined,
      sort,
    }
    try {
      return await this.#send('list contacts', { url: '', params, signal }, readContacts, String)
    } catch (error) {
      throw signal?.aborted ? new Error(REQUEST_ABORTED, { cause: error }) : error
    }
  }

  /** Finds exact matches only. */
  searchContactsByField(
    field: SearchedField,
    query: string,
    limit = DEFAULT_LIMIT,
  ): Promise<ExternalContactsResponse> {
    const request: ApiRequest = { method: 'POST', url: '/search', data: { field, query, limit } }
    return this.#send('search contacts by field', request, readContacts, String)
  }

  async fetchContactConfig(): Promise<ContactsConfigResponse> {
    const config = await this.#send('fetch contact config', { url: '/config' }, readConfig, String)
    useExternalContactsStore().setContactConfig(config)
    return config
  }

  createContact(data: ContactFields): Promise<ExternalContact> {
    return this.#send('create contact', { method: 'POST', url: '', data }, readContact)
  }

  async editContact(id: string, data: ContactFields): Promise<ExternalContact> {
    return this.#send(
      'edit contact',
      { method: 'PUT', url: `/${idSegment(id, 'edit contact')}`, data },
      readContact,
    )
  }

  async getContact(id: string): Promise<ExternalContact> {
    return this.#send('get contact', { url: `/${idSegment(id, 'get contact')}` }, readContact)
  }

  async deleteContact(id: string): Promise<void> {
    await this.#send('delete contact', { method: 'DELETE', url: `/${idSegment(id, 'delete contact')}` })
  }

  async mergeContacts(contact: MergeRequest['contact'], merged_from: string[]): Promise<unknown> {
    const url = `/merge/${idSegment(contact.id, 'merge contact')}`
    return this.#send('merge contact', { method: 'POST', url, data: { contact, merged_from } })
  }

  async linkContact(link: ContactLink): Promise<void> {
    validateLinkParams(link, 'contact_id', 'channel', 'conversation_id', 'customer_id')
    await this.#send('create contact link', { method: 'POST', url: '/link', data: link })
  }

  async getLink(conversation: LinkedConversation, signal?: AbortSignal): Promise<ContactLinkSummary> {
    const params = validateLinkParams(conversation, 'conversation_id', 'customer_id', 'channel')
    return this.#send('get contact link', { url: '/link', params, signal }, readLink)
  }

  async deleteLink(link: ContactLink): Promise<void> {
    const params = validateLinkParams(link, 'conversation_id', 'channel', 'customer_id', 'contact_id')
    await this.#send('delete contact link', { method: 'DELETE', url: '/link', params })
  }

  async getContactActivities(id: string, query: ActivityQuery = {}): Promise<ContactActivitiesResponse> {
    const { date = 0, limit, newer_tickets, search, signal } = query
    const url = `/${idSegment(id, 'get activities')}/activities`
    const params = { date, limit, newer_tickets, search: search?.trim() || undefined }
    return this.#send('get contact activities', { url, params, signal }, readActivities)
  }

  getCsvTemplate(): Promise<CsvTemplateResponse> {
    return this.#send('get CSV template', { url: '/csv/template' }, readTemplate)
  }

  uploadCSV(
    file: File,
    scope: ContactType,
    departmentIds: readonly string[] = [],
    onProgress?: (percent: number) => void,
    controller?: AbortController,
  ): Promise<UploadCsvResponse> {
    const request: ApiRequest = {
      method: 'POST',
      url: '/csv/upload',
      params: { file_name: file.name, scope, department_id: departmentIds },
      data: file,
      signal: controller?.signal,
      onUploadProgress: ({ loaded, total }) => {
        if (total) onProgress?.(Math.round((100 * loaded) / total))
      },
    }
    return this.#send('upload CSV', request, readUpload)
  }

  /** Uploads a file of contacts. It shows in the list of imports from the first moment on. */
  async uploadCsvWithLocalJob(
    file: File,
    scope: ContactType,
    departmentIds: readonly string[] = [],
    abortController = new AbortController(),
  ): Promise<{ total: number; localJobId: string }> {
    const jobs = useExternalContactsStore()
    const localJobId = crypto.randomUUID()
    jobs.addLocalCsvJob({
      kind: CsvJobItemKind.LOCAL,
      id: localJobId,
      fileName: file.name,
      progress: 0,
      fileSize: file.size,
      status: FileStatus.UPLOADING,
      scope,
      departmentIds: [...departmentIds],
      abortController,
    })
    try {
      const onProgress = (percent: number) => jobs.updateLocalCsvJobProgress(localJobId, percent)
      const { id, total } = await this.uploadCSV(file, scope, departmentIds, onProgress, abortController)
      jobs.promoteLocalToRemoteCsvJob(localJobId, id, total)
      // The import runs even if its status can't be fetched. To report a failure here would lead the user to start a
      // second one.
      await this.fetchCsvJobsByIds([id]).catch((error: unknown) =>
        APIServiceLogger.warn('No status of the import:', error),
      )
      return { total, localJobId }
    } catch (error) {
      if (abortController.signal.aborted) jobs.setLocalCsvJobStatus(localJobId, FileStatus.UPLOAD_CANCELLED)
      else jobs.setLocalCsvJobStatus(localJobId, FileStatus.UPLOAD_FAILED, toError(error).message)
      throw error
    }
  }

  /** @param from_date 0 for the first page; for the next one, when the last known job has ended */
  async fetchAllCsvJobs(from_date = 0): Promise<{ jobs: RemoteCsvJob[]; hasMore: boolean }> {
    const known = useExternalContactsStore()
    const read = (answer: unknown) => {
      const { jobs, has_more: hasMore = false } = readJobsPage(answer)
      return { jobs: readCsvJobs(jobs), hasMore }
    }
    if (from_date) known.setLoadingMoreCsvJobs(true)
    try {
      const page = await this.#send('get CSV jobs', { url: '/csv/jobs', params: { from_date } }, read)
      if (from_date) known.appendCsvJobs(page.jobs, page.hasMore)
      else known.setCsvJobs(page.jobs, page.hasMore)
      return page
    } finally {
      if (from_date) known.setLoadingMoreCsvJobs(false)
    }
  }

  async fetchCsvJobsByIds(ids: readonly number[]): Promise<RemoteCsvJob[]> {
    const jobs = await this.#send(
      'get CSV job status',
      { url: '/csv/status', params: { ids: ids.join() } },
      readCsvJobs,
    )
    useExternalContactsStore().setCsvJobs(jobs)
    return jobs
  }

  /**
   * Cancels an import. The PBX may still report it as running, so it is marked as cancelled here, unless it has ended
   * meanwhile.
   */
  async cancelCsvJob(id: number): Promise<void> {
    const { IN_PROGRESS, CANCELLED } = RemoteCsvJobStatusEnum
    const request: ApiRequest = { method: 'DELETE', url: `/csv/jobs/${id}` }
    const jobs = await this.#send('cancel CSV job', request, readCsvJobs)
    useExternalContactsStore().setCsvJobs(
      jobs.map((job) => (job.status === IN_PROGRESS ? { ...job, status: CANCELLED } : job)),
    )
  }

  async #send<Answer>(
    purpose: string,
    request: ApiRequest,
    read: (body: never) => Answer = (body) => body,
    describe = serverMessage,
  ): Promise<Answer> {
    const signal = AbortSignal.any([this.#session.signal, ...(request.signal ? [request.signal] : [])])
    await this.ensureInitialized()
    if (!this.#client) throw new Error('API client not initialized')
    const url = `/${encodeURIComponent(this.#tenantCode)}${CONTACTS_PATH}${request.url}`
    try {
      const { data } = await this.#client.request({ ...request, url, signal })
      signal.throwIfAborted()
      return read(data as never)
    } catch (error) {
      throw new Error(`Failed to ${purpose}: ${describe(error)}`, { cause: error })
    }
  }
}

onEnd('user', () => ContactService.getInstance().clearState())
