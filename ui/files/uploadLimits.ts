// How large an upload may be, and how many files go at once.
import { t, tLabel } from '#ui/foundation/internationalisation.ts'
import { toast } from '#ui/kit/feedback/toast.ts'
import { store } from '#ui/state/store.ts'

const MEGABYTE = 1024 * 1024

/**
 * The limits that this program sets, in bytes. Others are set elsewhere: by the PBX for files in a chat
 * (`isUnderUploadLimit`), by the file server for those in a meeting, and in `ui/contactCentre/tickets/draftFiles.ts`
 * for each kind of file that goes to WhatsApp and Facebook.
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

/** How many files may go at once in a chat or a meeting. */
export const MAX_FILES_AT_ONCE = 5
export const MAX_FILES_OF_MMS = 10

/**
 * Whether a file may go into a chat; the user is told when it may not. A PBX that names no limit leaves the judgement
 * to its file service.
 */
export function isUnderUploadLimit({ size }: File): boolean {
  const limit = Number.parseFloat(store.getters.getCorvaneConfigFieldValue('varnok_upload_limit') ?? '')
  if (Number.isNaN(limit) || inMegabytes(size) < limit) return true
  toast.error(
    `${tLabel('chat.upload-failed')} ${t('chat.you-cant-send-files-larger-than', { size: `${limit}MB` })}`,
  )
  return false
}

/** The files of a batch that may be sent; none of a batch that has too many. */
export function acceptedFiles(files: readonly File[]): File[] {
  if (files.length <= MAX_FILES_AT_ONCE) return files.filter(isUnderUploadLimit)
  toast.error(`${tLabel('chat.upload-failed')} ${t('chat.you-cant-upload-more-than-5-files')}`)
  return []
}
