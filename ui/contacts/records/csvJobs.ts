// An import of contacts: a local job while its file uploads, a remote one once the PBX has accepted it.
import type { ContactType, CsvJobRecord } from '#ui/contacts/contacts.wire.ts'
import { camelCase } from '#ui/foundation/camelCase.ts'
import { hasForm, type Form } from '#ui/foundation/forms.ts'
import type { FileStatus } from '#ui/foundation/values/fileStatus.ts'

export const CsvJobItemKind = { LOCAL: 'local', REMOTE: 'remote' } as const

export interface LocalCsvJob {
  kind: typeof CsvJobItemKind.LOCAL
  id: string
  fileName: string
  /** In percent. */
  progress: number
  fileSize: number
  status: FileStatus
  scope: ContactType
  departmentIds: string[]
  /** Cancels the upload; undefined once that is no longer possible. */
  abortController?: AbortController
  error?: string
}

export interface RemoteCsvJob extends Omit<CsvJobRecord, 'finished_at' | 'file_name' | 'creator_id'> {
  kind: typeof CsvJobItemKind.REMOTE
  /** In milliseconds since the epoch; 0 while it runs. */
  finishedAt: number
  fileName: string
  creatorId: string
}

export type CsvJobItem = LocalCsvJob | RemoteCsvJob

const jobForm: Form = {
  numbers: ['id', 'total', 'completed', 'added', 'updated', 'failed', 'finishedAt'],
  maybeTexts: ['fileName', 'creatorId', 'scope'],
}

/** Reads the PBX's record of a job, and gives its fields the page's names. Gives undefined for what is no job. */
function transformCsvJobResponse(record: Record<string, unknown>): RemoteCsvJob | undefined {
  const job = Object.fromEntries(Object.entries(record).map(([key, value]) => [camelCase(key), value]))
  if (!hasForm(job, jobForm) || typeof job.id !== 'number') return undefined
  return { ...job, kind: CsvJobItemKind.REMOTE } as unknown as RemoteCsvJob
}

/** Reads an answer with jobs, which is a list or, for a single job, the job itself. */
export function readCsvJobs(jobs: unknown): RemoteCsvJob[] {
  const answer = { jobs }
  if (!hasForm(answer, { lists: { jobs: [] } })) throw new TypeError('The answer holds no list of jobs')
  return (answer.jobs as Record<string, unknown>[]).flatMap((job) => transformCsvJobResponse(job) ?? [])
}
