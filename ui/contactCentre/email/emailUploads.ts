// Brings the files of a mail to the server while it is written. It belongs to no screen.
import { uploadFile } from '#ui/contactCentre/engine/client/service.ts'
import { readFile } from '#ui/contactCentre/engine/tickets/messageRecords.ts'
import type { Ticket } from '#ui/contactCentre/engine/tickets/ticket.ts'
import type { DraftAttachment } from '#ui/contactCentre/records/ticketDraft.ts'
import { attachFiles } from '#ui/contactCentre/tickets/draftFiles.ts'
import { draftOf } from '#ui/contactCentre/tickets/ticketDrafts.ts'
import { showTransferError } from '#ui/files/transferFailure.ts'
import { FileStatus } from '#ui/foundation/values/fileStatus.ts'

/** Uploads a file, also one whose upload has failed. */
export async function upload(draft: DraftAttachment): Promise<void> {
  Object.assign(draft, { status: FileStatus.UPLOADING, progress: 0 })
  try {
    const record = await uploadFile(draft.file, draft.file.name, {
      signal: draft.abortController.signal,
      onProgress: (percent) => (draft.progress = percent),
    })
    Object.assign(draft, { fileAttachment: readFile(record), status: FileStatus.UPLOAD_SUCCESS })
  } catch (error) {
    draft.status = FileStatus.UPLOAD_FAILED
    showTransferError('chat.upload-failed', error)
  }
}

export function attach(ticket: Ticket, files: readonly File[]): void {
  for (const draft of attachFiles(ticket, files)) void upload(draft)
}

/** Attaches pasted files under names of their own, since every screenshot is called "image.png". */
export function attachPasted(ticket: Ticket, files: readonly File[]): void {
  const names = new Set(draftOf(ticket.id).files.map(({ file }) => file.name))
  const freeName = (name: string): string => {
    let free = name
    for (let number = 2; names.has(free); number++) free = name.replace(/(\.[^.]*)?$/, ` ${number}$1`)
    names.add(free)
    return free
  }
  attach(
    ticket,
    files.map((file) => new File([file], freeName(file.name), { type: file.type })),
  )
}

export function detach(ticket: Ticket, draft: DraftAttachment): void {
  draft.abortController.abort()
  const { files } = draftOf(ticket.id)
  files.splice(files.indexOf(draft), 1)
}
