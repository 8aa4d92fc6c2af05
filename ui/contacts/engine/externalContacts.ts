// What the screens of the contact book share: the user's rights, the imports, and the table's page.
import { defineStore } from 'pinia'
import {
  RemoteCsvJobStatusEnum,
  type ContactsConfigResponse,
  type ExternalContact,
} from '#ui/contacts/contacts.wire.ts'
import {
  CsvJobItemKind,
  type CsvJobItem,
  type LocalCsvJob,
  type RemoteCsvJob,
} from '#ui/contacts/records/csvJobs.ts'
import { FileStatus } from '#ui/foundation/values/fileStatus.ts'

interface ExternalContactsState {
  /** The page that the table loaded last, by id. */
  externalContacts: Map<string, ExternalContact>
  localCsvJobs: Map<string, LocalCsvJob>
  /** The imports on the PBX, by their ids as text. Those that were refreshed last come first. */
  remoteCsvJobs: Map<string, RemoteCsvJob>
  hasMoreCsvJobs: boolean
  isLoadingMoreCsvJobs: boolean
  isLoadingCsvJobs: boolean
  csvJobsError: boolean
  contactConfig: ContactsConfigResponse | null
}

const defaults = (): ExternalContactsState => ({
  externalContacts: new Map(),
  localCsvJobs: new Map(),
  remoteCsvJobs: new Map(),
  hasMoreCsvJobs: true,
  isLoadingMoreCsvJobs: false,
  isLoadingCsvJobs: false,
  csvJobsError: false,
  contactConfig: null,
})

const hasEnded = ({ status }: RemoteCsvJob) => status !== RemoteCsvJobStatusEnum.IN_PROGRESS

/** The newer of two reports on a job. A late one that says it is still running doesn't undo its end. */
function newest(known: RemoteCsvJob | undefined, reported: RemoteCsvJob): RemoteCsvJob {
  return known && hasEnded(known) && known.status !== reported.status ? known : reported
}

export const useExternalContactsStore = defineStore('externalContacts', {
  ends: { rest: 'link', localCsvJobs: 'user' },
  state: defaults,
  getters: {
    localCsvJobsList: ({ localCsvJobs }): LocalCsvJob[] => [...localCsvJobs.values()],
    remoteCsvJobsList: ({ remoteCsvJobs }): RemoteCsvJob[] => [...remoteCsvJobs.values()],
    csvJobsList(): CsvJobItem[] {
      return [...this.localCsvJobsList, ...this.remoteCsvJobsList]
    },
    hasCreatePermission: ({ contactConfig: config }): boolean =>
      !!config &&
      (config.global.create ||
        config.private.create ||
        config.department.some(({ permissions }) => permissions.create)),
    hasCsvPermissions: ({ contactConfig: config }): boolean =>
      !!config &&
      (config.global.csv ||
        config.private.csv ||
        config.department.some(({ permissions }) => permissions.csv)),
    canEditContact: () => (contact?: ExternalContact | null) => contact?.permissions?.edit ?? false,
  },
  actions: {
    setContactConfig(config: ContactsConfigResponse) {
      this.contactConfig = config
    },
    addExternalContact(contact: ExternalContact) {
      this.externalContacts.set(contact.id, contact)
    },
    setExternalContacts(contacts?: readonly ExternalContact[]) {
      if (!contacts) return
      this.externalContacts.clear()
      for (const contact of contacts) this.addExternalContact(contact)
    },

    /** Adds jobs or renews them, and puts them in front of the others. */
    setCsvJobs(jobs: readonly RemoteCsvJob[], hasMore?: boolean) {
      const known = this.remoteCsvJobs
      const merged = new Map(jobs.map((job) => [String(job.id), newest(known.get(String(job.id)), job)]))
      for (const [id, job] of known) if (!merged.has(id)) merged.set(id, job)
      this.remoteCsvJobs = merged
      if (hasMore !== undefined) this.hasMoreCsvJobs = hasMore
    },
    /** Adds jobs behind the others. A known one is renewed where it stands. */
    appendCsvJobs(jobs: readonly RemoteCsvJob[], hasMore: boolean) {
      const known = this.remoteCsvJobs
      for (const job of jobs) known.set(String(job.id), newest(known.get(String(job.id)), job))
      this.hasMoreCsvJobs = hasMore
      this.isLoadingMoreCsvJobs = false
    },
    setLoadingMoreCsvJobs(isLoading: boolean) {
      this.isLoadingMoreCsvJobs = isLoading
    },
    setLoadingCsvJobs(isLoading: boolean) {
      this.isLoadingCsvJobs = isLoading
    },
    setCsvJobsError(hasFailed: boolean) {
      this.csvJobsError = hasFailed
    },

    addLocalCsvJob(job: LocalCsvJob) {
      this.localCsvJobs.set(job.id, job)
    },
    updateLocalCsvJobProgress(id: string, progress: number) {
      const job = this.localCsvJobs.get(id)
      if (job) this.addLocalCsvJob({ ...job, progress })
    },
    setLocalCsvJobStatus(id: string, status: FileStatus, error?: string) {
      const job = this.localCsvJobs.get(id)
      if (!job) return
      const progress = status === FileStatus.UPLOAD_SUCCESS ? 100 : job.progress
      this.addLocalCsvJob({ ...job, status, error, progress, abortController: undefined })
    },
    /** Cancels an upload, and gives whether there was one with this id. */
    cancelLocalCsvJob(id: string): boolean {
      this.localCsvJobs.get(id)?.abortController?.abort()
      this.setLocalCsvJobStatus(id, FileStatus.UPLOAD_CANCELLED)
      return this.localCsvJobs.has(id)
    },
    removeLocalCsvJob(id: string) {
      this.localCsvJobs.delete(id)
    },
    promoteLocalToRemoteCsvJob(localId: string, id: number, total: number) {
      const local = this.localCsvJobs.get(localId)
      if (!local) return
      this.remoteCsvJobs.set(String(id), {
        kind: CsvJobItemKind.REMOTE,
        id,
        status: RemoteCsvJobStatusEnum.IN_PROGRESS,
        total,
        completed: 0,
        added: 0,
        updated: 0,
        failed: 0,
        finishedAt: 0,
        fileName: local.fileName,
        creatorId: '',
        scope: local.scope,
      })
      this.removeLocalCsvJob(localId)
    },
  },
})
