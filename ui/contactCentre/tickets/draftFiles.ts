// Takes files into the draft of a conversation with a customer, as far as its channel can deliver them.
import type { Ticket } from '#ui/contactCentre/engine/tickets/ticket.ts'
import { channelOf } from '#ui/contactCentre/records/channels.ts'
import type { DraftAttachment } from '#ui/contactCentre/records/ticketDraft.ts'
import { draftOf, isPrivate, markPrivate } from '#ui/contactCentre/tickets/ticketDrafts.ts'
import { inMegabytes, UploadLimit } from '#ui/files/uploadLimits.ts'
import { t } from '#ui/foundation/internationalisation.ts'
import { FileStatus } from '#ui/foundation/values/fileStatus.ts'
import { toast } from '#ui/kit/feedback/toast.ts'

/** What WhatsApp and Facebook deliver, and up to how many megabytes. */
const META_FILES: Readonly<Record<string, { maxSize: number; types: readonly string[] }>> = {
  image: { maxSize: 5, types: ['image/jpeg', 'image/png'] },
  video: { maxSize: 16, types: ['video/mp4', 'video/3gpp'] },
  audio: { maxSize: 16, types: ['audio/aac', 'audio/amr', 'audio/mp4', 'audio/mpeg', 'audio/ogg'] },
  document: {
    maxSize: 25,
    types: [
      'application/pdf',
      'text/plain',
      'application/msword',
      'application/vnd.ms-excel',
      'application/vnd.ms-powerpoint',
      'application/vnd.openxmlformats-officedocument.presentationml.presentation',
      'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet',
      'application/vnd.openxmlformats-officedocument.wordprocessingml.document',
    ],
  },
}

/** Why the channel wouldn't take one of them; empty when it takes all. */
function validateMetaFileRequirements(files: readonly File[]): string {
  for (const { type, size } of files) {
    const [kind, rule] = Object.entries(META_FILES).find(([, { types }]) => types.includes(type)) ?? []
    if (!kind || !rule) return t('messaging.file-type-not-supported')
    if (inMegabytes(size) > rule.maxSize)
      return t('messaging.file-size-exceeds', { fileType: kind, maxSize: rule.maxSize })
  }
  return ''
}

export const shouldSendFilesIndividually = ({ channel }: Ticket): boolean =>
  channelOf(channel).files === 'few'

/**
 * Whether the files can be sent; if not, the user is told. Colleagues get any file, the customer only what the channel
 * delivers.
 */
export function areDeliverable(ticket: Ticket, files: readonly File[]): boolean {
  const refusal =
    shouldSendFilesIndividually(ticket) && !isPrivate(ticket) ? validateMetaFileRequirements(files) : ''
  if (refusal) toast.error(refusal)
  return !refusal
}

const sizeOf = (files: readonly File[]) => files.reduce((sum, { size }) => sum + size, 0)

/** Adds files to the draft. Answers those that were taken; of the others the user is told. */
export function attachFiles(ticket: Ticket, added: readonly File[]): DraftAttachment[] {
  const { files } = draftOf(ticket.id)
  const former = files.map(({ file }) => file)
  if (sizeOf([...former, ...added]) > UploadLimit.TO_CUSTOMER) {
    toast.error(t('cc.max-files-size-exceeded', { sizeMB: inMegabytes(UploadLimit.TO_CUSTOMER) }))
    return []
  }
  if (!areDeliverable(ticket, added)) return []
  // Like a text, what is attached for colleagues stays theirs when the conversation changes hands.
  markPrivate(ticket, isPrivate(ticket))
  const count = files.length
  for (const file of added) {
    const fileName = file.name
    if (file.size === 0) toast.error(t('cc.empty-file', { fileName }))
    else if (files.some((one) => one.file.name === fileName))
      toast.error(t('cc.file-is-a-duplicate', { fileName }))
    else
      files.push({
        file,
        fileAttachment: null,
        abortController: new AbortController(),
        status: FileStatus.PENDING,
        progress: 0,
      })
  }
  return files.slice(count)
}
