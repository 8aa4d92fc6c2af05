// Takes files into a conversation's draft, as far as a picture message can hold them.
import { drafts } from '#ui/foundation/drafts.ts'
import { t } from '#ui/foundation/internationalisation.ts'
import { toast } from '#ui/kit/feedback/toast.ts'
import { maySendSms } from '#ui/sms/engine/destinations.ts'
import { SmsDraftMessage } from '#ui/sms/records/draft.ts'
import { store } from '#ui/state/store.ts'
import { transferredFiles } from '#ui/widgets/attachments/transferredFiles.ts'
import { getCompressedImage } from '#ui/widgets/pictures/compression.ts'

const maxNumberOfSelectedFiles = 10
const PHOTOS = ['image/jpeg', 'image/png']
const PICTURES = [...PHOTOS, 'image/gif']
export const supportedMmsFiles = [
  ...PICTURES,
  'audio/mpeg',
  'audio/ogg',
  'audio/amr',
  'application/pdf',
  'text/vcard',
  'text/plain',
  'video/mp4',
]

const untilClosed = { timeout: Infinity }

export const isMmsAvailable = (): boolean =>
  maySendSms() && store.getters.isMmsEnabled && store.getters['sms/getConfigurationFlags']('send_mms')

/** Reactive. */
export function draftOf(sessionId: string): SmsDraftMessage {
  const draft = drafts.sms.get(sessionId)
  if (draft) return draft
  drafts.sms.set(sessionId, new SmsDraftMessage())
  return draftOf(sessionId)
}

/** Gives how many were left out for their size: the first that doesn't fit, and all after it. */
async function attach(sessionId: string, files: File[], compressed: string[]): Promise<number> {
  for (const [at, original] of files.entries()) {
    const file = compressed.includes(original.type)
      ? await getCompressedImage(original).catch(() => original)
      : original
    const draft = draftOf(sessionId)
    if (draft.files.length >= maxNumberOfSelectedFiles)
      toast.error(t('sms.max-number-of-selected-files-reached'))
    else if (file.size < draft.remainingMmsSpace) draft.files.push(file)
    else return files.length - at
  }
  return 0
}

export async function attachChosen(sessionId: string, files: File[]): Promise<void> {
  const left = await attach(sessionId, files, PHOTOS)
  if (left > 0)
    toast.error(
      `${t('sms.number-of-files-were-not-added', left)}\n${t('sms.maximum-size-for-mms-attachments')}`,
      untilClosed,
    )
}

/** A paste without files goes on as text. */
export async function attachTransferred(sessionId: string, event: ClipboardEvent | DragEvent): Promise<void> {
  const { files, folderCount } = transferredFiles(event)
  if (files.length + folderCount === 0) return
  event.preventDefault()
  if (!isMmsAvailable()) {
    toast.error(t('dropzone.you-cannot-send-files-in-this-conversation'))
    return
  }
  const supported = files.filter(({ type }) => supportedMmsFiles.includes(type))
  const unsupported = files.length + folderCount - supported.length
  if (unsupported > 0)
    toast.error(t('sms.number-of-unsupported-files-were-not-added', unsupported), untilClosed)
  const left = await attach(sessionId, supported, PICTURES)
  if (left > 0) toast.error(t('sms.number-of-files-were-not-added', left), untilClosed)
}
