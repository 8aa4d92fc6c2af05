// What an import's row and the ring say of it: its state in words, and how far it has come.
import { RemoteCsvJobStatusEnum as Remote } from '#ui/contacts/contacts.wire.ts'
import { CsvJobItemKind, type CsvJobItem } from '#ui/contacts/records/csvJobs.ts'
import { FileStatus } from '#ui/foundation/values/fileStatus.ts'
import type { MessageKey } from '#ui/foundation/internationalisation.ts'

export const STATUS_MAP = new Map<CsvJobItem['status'], { text: MessageKey; tone?: 'error' | 'success' }>([
  [FileStatus.PENDING, { text: 'contacts.csv.file-status.pending' }],
  [FileStatus.UPLOADING, { text: 'contacts.csv.file-status.uploading' }],
  [FileStatus.UPLOAD_SUCCESS, { text: 'contacts.csv.file-status.uploaded', tone: 'success' }],
  [FileStatus.UPLOAD_FAILED, { text: 'contacts.csv.file-status.upload-failed', tone: 'error' }],
  [FileStatus.UPLOAD_CANCELLED, { text: 'contacts.csv.file-status.upload-cancelled', tone: 'error' }],
  [Remote.IN_PROGRESS, { text: 'contacts.csv.file-status.syncing' }],
  [Remote.COMPLETED, { text: 'contacts.csv.file-status.completed', tone: 'success' }],
  [Remote.FAILED, { text: 'contacts.csv.file-status.failed', tone: 'error' }],
  [Remote.CANCELLED, { text: 'contacts.csv.file-status.cancelled', tone: 'error' }],
])

export const isRunning = ({ status }: CsvJobItem): boolean =>
  status === FileStatus.UPLOADING || status === Remote.IN_PROGRESS

export function percentOf(job: CsvJobItem): number {
  if (job.kind === CsvJobItemKind.LOCAL) return job.progress
  return job.total ? Math.min(100, Math.round((100 * job.completed) / job.total)) : 0
}

/** The progress of all imports together. An upload whose bytes have all left no longer counts. */
export function overallProgress(jobs: readonly CsvJobItem[]) {
  const percents = jobs
    .filter((job) => isRunning(job) && (job.kind === CsvJobItemKind.REMOTE || job.progress < 100))
    .map(percentOf)
  const sum = percents.reduce((total, percent) => total + percent, 0)
  return { jobsInProgressCount: percents.length, totalProgress: sum && Math.round(sum / percents.length) }
}
