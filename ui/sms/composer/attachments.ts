// Takes files into a conversation's draft, as far as a picture message can hold them.
import { getCompressedImage } from '#ui/files/compression.ts'
import { transferredFiles } from '#ui/files/transferredFiles.ts'
import { MAX_FILES_OF_MMS, UploadLimit } from '#ui/files/uploadLimits.ts'
import { drafts } from '#ui/foundation/drafts.ts'
import { t } from '#ui/foundation/internationalisation.ts'
import { toast } from '#ui/kit/feedback/toast.ts'
import { maySendSms } from '#ui/sms/engine/destinations.ts'
import { SmsDraftMessage } from '#ui/sms/records/draft.ts'
import { store } from '#ui/state/store.ts'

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

/** The conversation's draft, which is made if there is none. It is reactive. */
export function draftOf(sessionId: string): SmsDraftMessage {
  const draft = drafts.sms.get(sessionId)
  if (draft) return draft
  drafts.sms.set(sessionId, new SmsDraftMessage())
  return draftOf(sessionId)
}

/** Takes what is written in one conversation to another one, unless something waits there. */
export function moveDraft(from: string, to: string): void {
  const [written, waiting] = [draftOf(from), draftOf(to)]
  if (written === waiting || waiting.content || waiting.files.length > 0) return
  Object.assign(waiting, written)
  Object.assign(written, new SmsDraftMessage())
}

export const remainingMmsSpace = (files: readonly File[]): number =>
  files.reduce((left, { size }) => left - size, UploadLimit.MMS)

interface LeftOut {
  tooLarge: number
  tooMany: number
}

/** Adds files until one is too large. All after that one are left out, too. */
async function add(files: File[], added: readonly File[], compressed: string[]): Promise<LeftOut> {
  let tooMany = 0
  for (const [at, original] of added.entries()) {
    const file = compressed.includes(original.type)
      ? await getCompressedImage(original).catch(() => original)
      : original
    if (files.length >= MAX_FILES_OF_MMS) tooMany++
    else if (file.size < remainingMmsSpace(files)) files.push(file)
    else return { tooMany, tooLarge: added.length - at }
  }
  return { tooMany, tooLarge: 0 }
}

/** The files that are being made smaller, by the list that they will join. */
const preparations = new WeakMap<readonly File[], Promise<boolean>>()

export const arePreparing = (files: readonly File[]): boolean => preparations.has(files)

/** Waits for the files that are still to join the list. Gives false when some were left out; the user was told of these. */
export const areComplete = (files: readonly File[]): Promise<boolean> =>
  preparations.get(files) ?? Promise.resolve(true)

/** Adds files to the draft, and gives how many were too large for it. */
async function attach(sessionId: string, added: File[], compressed: string[]): Promise<number> {
  const { files } = draftOf(sessionId)
  const before = areComplete(files)
  const adding = before.then(() => add(files, added, compressed))
  const preparation = adding.then(async ({ tooLarge, tooMany }) => (await before) && tooLarge + tooMany === 0)
  preparations.set(files, preparation)
  await preparation
  if (preparations.get(files) === preparation) preparations.delete(files)
  const { tooLarge, tooMany } = await adding
  if (tooMany > 0) toast.error(t('sms.max-number-of-selected-files-reached'))
  return tooLarge
}

export async function attachChosen(sessionId: string, files: File[]): Promise<void> {
  const left = await attach(sessionId, files, PHOTOS)
  if (left > 0)
    toast.error(
      `${t('sms.number-of-files-were-not-added', left)}\n${t('sms.maximum-size-for-mms-attachments')}`,
      untilClosed,
    )
}

/** Takes the files that were pasted or dropped. A paste without files is left to the browser, which pastes the text. */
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
