// How many files go at once, and how large each may be.
import { t, tLabel } from '#ui/foundation/internationalisation.ts'
import { toast } from '#ui/kit/feedback/toast.ts'
import { store } from '#ui/state/store.ts'

export const MAX_FILES_AT_ONCE = 5

/** Says so when it isn't. A PBX that names no limit leaves the judgement to its file service. */
export function isUnderUploadLimit({ size }: File): boolean {
  const limit = Number.parseFloat(store.getters.getCorvaneConfigFieldValue('varnok_upload_limit') ?? '')
  if (Number.isNaN(limit) || size / 1024 / 1024 < limit) return true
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
