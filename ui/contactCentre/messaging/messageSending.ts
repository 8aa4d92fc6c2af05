// Sends what an agent writes to a customer, with its files. It belongs to no screen: whoever looks at something else
// meanwhile finds the message sent, or failed with all that it needs for another try.
import { uploadFile } from '#ui/contactCentre/engine/client/service.ts'
import { keepUntaken } from '#ui/contactCentre/engine/tickets/keptMessages.ts'
import { readFile, untakenRecordOf } from '#ui/contactCentre/engine/tickets/messageRecords.ts'
import {
  markAsFailed,
  replaceFailed,
  sendMessage,
  showOutgoing,
  type OutgoingMessage,
} from '#ui/contactCentre/engine/tickets/sending.ts'
import type { Ticket } from '#ui/contactCentre/engine/tickets/ticket.ts'
import type { TicketMessage } from '#ui/contactCentre/engine/tickets/ticketMessage.ts'
import { resolveMessageType } from '#ui/contactCentre/messaging/replyWindows.ts'
import { OmniContentType } from '#ui/contactCentre/omni.wire.ts'
import { FileAttachment } from '#ui/contactCentre/records/fileAttachment.ts'
import type { DraftAttachment } from '#ui/contactCentre/records/ticketDraft.ts'
import { shouldSendFilesIndividually } from '#ui/contactCentre/tickets/draftFiles.ts'
import { FileStatus } from '#ui/foundation/values/fileStatus.ts'

interface Written {
  text: string
  files: readonly DraftAttachment[]
  isPrivate: boolean
}

/** Never rejects: the messages themselves tell what has become of them. */
export async function sendWritten(ticket: Ticket, { text, files, isPrivate }: Written): Promise<void> {
  const outgoing = (hasFiles: boolean, message: string): OutgoingMessage => ({
    ticketId: ticket.id,
    messageId: crypto.randomUUID(),
    message,
    type: resolveMessageType(ticket, { isPrivate, hasFiles }),
    private: isPrivate,
  })
  if (files.length > 0 && !shouldSendFilesIndividually(ticket))
    return sendFileMessage(outgoing(true, text), files)
  // All messages show at once and upload beside one another, but the customer gets them in their order.
  let before = text ? sendMessage(outgoing(false, text)) : Promise.resolve()
  for (const file of files) before = sendFileMessage(outgoing(true, ''), [file], before)
  await before
}

/** Sends files in one message, which leaves after the one before it. */
async function sendFileMessage(
  outgoing: OutgoingMessage,
  drafts: readonly DraftAttachment[],
  before?: Promise<void>,
): Promise<void> {
  const shown = showOutgoing({ ...outgoing, files: drafts.map(placeholderOf) })
  if (!shown) return
  const missing = drafts.map(({ file }) => file.name)
  keepUntaken({ ...untakenRecordOf(outgoing.ticketId, shown), files: [], missing })
  const uploads = await Promise.allSettled(drafts.map((draft, at) => upload(draft, shown.files[at])))
  const files = uploads.flatMap((result) => (result.status === 'fulfilled' ? result.value : []))
  await before
  if (files.length === drafts.length) return sendMessage({ ...outgoing, files })
  shown.draftAttachments = [...drafts]
  for (const file of shown.files) Object.assign(file, { status: FileStatus.UPLOAD_FAILED, progress: 0 })
  markAsFailed(outgoing.ticketId, shown)
}

const placeholderOf = ({ file }: DraftAttachment) =>
  new FileAttachment({
    id: '',
    name: file.name,
    type: file.type,
    mimeType: file.type,
    size: file.size,
    status: FileStatus.UPLOADING,
    content: file,
  })

/** Uploads a file. A second try doesn't upload again what has arrived. */
async function upload(draft: DraftAttachment, shown?: FileAttachment): Promise<FileAttachment> {
  draft.fileAttachment ??= readFile(
    await uploadFile(draft.file, draft.file.name, {
      ...(shown && { signal: shown.abortController.signal }),
      onProgress: (percent) => shown && (shown.progress = percent),
    }),
  )
  if (shown) Object.assign(shown, { status: FileStatus.UPLOAD_SUCCESS, progress: 100 })
  return draft.fileAttachment
}

/** Sends a failed message again. */
export async function resend(ticket: Ticket, failed: TicketMessage): Promise<void> {
  const { message, draftAttachments, files, templateData } = failed
  const isPrivate = failed.private
  const messageId = replaceFailed(ticket.id, failed)
  if (draftAttachments.length > 0)
    return sendWritten(ticket, { text: message, files: draftAttachments, isPrivate })
  const isTemplate = failed.contentType === OmniContentType.TEMPLATE
  return sendMessage({
    ticketId: ticket.id,
    messageId,
    message,
    type: isTemplate
      ? OmniContentType.TEMPLATE
      : resolveMessageType(ticket, { isPrivate, hasFiles: files.length > 0 }),
    private: isPrivate,
    files,
    templateData,
  })
}
