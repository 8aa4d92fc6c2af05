// How large an upload may be, and how many files go at once.
import { t, tLabel } from '#ui/foundation/internationalisation.ts'
import { toast } from '#ui/kit/feedback/toast.ts'
import { store } from '#ui/state/store.ts'

const MEGABYTE = 1024 * 1024

/**
 * In bytes. Of files in a chat the PBX says it (`isUnderUploadLimit`), of those in a meeting its file server, and of what
 * goes to WhatsApp and Facebook `ui/contactCentre/tickets/draftFiles.ts`, by the kind of file.
 */
export const UploadLimit = {
  AVATAR: 10 * MEGABYTE,
  CONTACT_IMPORT: 10 * MEGABYTE,
  /** All files of a message or a mail together. */
  TO_CUSTOMER: 25 * MEGABYTE,
  MEETING_BACKGROUND: 1_000_000,
  /** All files of an MMS together. */
  MMS: 512_000,
  RINGTONE: 2 * MEGABYTE,
}

/** As the texts name a limit. */
export const inMegabytes = (bytes: number): number => bytes / MEGABYTE

/** In a chat or a meeting. */
export const MAX_FILES_AT_ONCE = 5
export const MAX_FILES_OF_MMS = 10

/** Says so when it isn't. A PBX that names no limit leaves the judgement to its file service. */
export function isUnderUploadLimit({ size }: File): boolean {
  const limit = Number.parseFloat(store.getters.getCorvaneConfigFieldValue('varnok_upload_limit') ?? '')
  if (Number.isNaN(limit) || inMegabytes(size) < limit) return true
  toast.error(
    `${tLabel('chat.upload-failed')} ${t('chat.you-cant-send-files-larger-than', { size: `${limit}MB` })}`,
  )
  return false
}

/** Those of a batch that may be sent; none of one that is too large. */
export function acceptedFiles(files: readonly File[]): File[] {
  if (files.length <= MAX_FILES_AT_ONCE) return files.filter(isUnderUploadLimit)
  toast.error(`${tLabel('chat.upload-failed')} ${t('chat.you-cant-upload-more-than-5-files')}`)
  return []
}
