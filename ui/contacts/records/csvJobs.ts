// An import of contacts: a local job while its file uploads, a remote one once the PBX has accepted it.
import type { ContactType, CsvJobRecord } from '#ui/contacts/contacts.wire.ts'
import { camelCase } from '#ui/foundation/camelCase.ts'
import { isRecord } from '#ui/foundation/checks.ts'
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
  /** There while the upload can be cancelled. */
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

/** The PBX's record under the page's names; undefined for what is no job. */
function transformCsvJobResponse(record: unknown): RemoteCsvJob | undefined {
  if (!isRecord(record) || typeof record.id !== 'number') return undefined
  const fields = Object.fromEntries(Object.entries(record).map(([key, value]) => [camelCase(key), value]))
  return { ...fields, kind: CsvJobItemKind.REMOTE } as RemoteCsvJob
}

export function readCsvJobs(records: unknown): RemoteCsvJob[] {
  if (!Array.isArray(records)) throw new TypeError('The answer holds no list of jobs')
  return records.flatMap((record) => transformCsvJobResponse(record) ?? [])
}
