// Which files may be imported, and their upload, which goes on after its page has gone.
import type { ContactType } from '#ui/contacts/contacts.wire.ts'
import type { ContactService } from '#ui/contacts/engine/contactService.ts'
import { inMegabytes, UploadLimit } from '#ui/files/uploadLimits.ts'
import { toError } from '#ui/foundation/checks.ts'
import { t } from '#ui/foundation/internationalisation.ts'
import { toast } from '#ui/kit/feedback/toast.ts'

export const MAX_FILE_SIZE_MB = inMegabytes(UploadLimit.CONTACT_IMPORT)
const UPLOAD_TOAST = 'csv-upload'
/**
 * How long the notice of an upload and the return to the contact book wait for its end. Nobody notices so short a wait,
 * and an upload to a near PBX is over by then, unless the processor is busy drawing the next page and a notice.
 */
export const UNSEEN_MS = 100

/** Why a file isn't taken; undefined when it is. */
export function objectionTo({ name, size }: Pick<File, 'name' | 'size'>): string | undefined {
  if (!name.toLowerCase().endsWith('.csv')) return t('contacts.csv.only-csv-files-are-allowed')
  if (size > UploadLimit.CONTACT_IMPORT)
    return t('contacts.csv.max-files-size-exceeded', { size: MAX_FILE_SIZE_MB })
  return undefined
}

export async function uploadAndTell(
  service: ContactService,
  file: File,
  scope: ContactType,
  departmentIds: readonly string[],
): Promise<void> {
  const controller = new AbortController()
  const notice = () => toast.info(t('contacts.csv.file-uploading'), { id: UPLOAD_TOAST })
  const timer = setTimeout(notice, UNSEEN_MS)
  try {
    const { total } = await service.uploadCsvWithLocalJob(file, scope, departmentIds, controller)
    toast.success(t('contacts.csv.file-uploaded-successfully', { total }))
  } catch (error) {
    // A sign-out cancels the upload, too, by the service's own signal.
    const { cause } = toError(error)
    const isCancelled =
      controller.signal.aborted || (cause instanceof DOMException && cause.name === 'AbortError')
    toast.error(t(isCancelled ? 'contacts.csv.upload-cancelled' : 'contacts.csv.error-uploading-file'))
  } finally {
    clearTimeout(timer)
    toast.dismiss(UPLOAD_TOAST)
  }
}
