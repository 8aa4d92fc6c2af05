// What the user can do with a file of a conversation with a customer, and whether a copy of it is on this computer.
import { onMounted, ref } from 'vue'
import { downloadFile } from '#ui/contactCentre/engine/client/service.ts'
import type { FileAttachment } from '#ui/contactCentre/records/fileAttachment.ts'
import { findLocalCopy } from '#ui/files/localCopies.ts'
import { FileStatus } from '#ui/foundation/values/fileStatus.ts'
import { useFileOpening, type Attachment } from '#ui/widgets/files/useFileOpening.ts'

async function fetchFile(file: FileAttachment): Promise<Blob> {
  if (file.content) return file.content
  Object.assign(file, { status: FileStatus.DOWNLOADING, progress: 0 })
  try {
    const content = await downloadFile(file.id, { onProgress: (percent) => (file.progress = percent) })
    file.status = FileStatus.DOWNLOAD_SUCCESS
    return content
  } catch (error) {
    file.status = FileStatus.DOWNLOAD_FAILED
    throw error
  }
}

/** What this gives belongs to one file for good. */
export function useTicketFile(file: FileAttachment) {
  const opening = useFileOpening()
  const isSaved = ref(false)
  onMounted(async () => (isSaved.value = !!file.id && (await findLocalCopy(file.id, file.size)) !== null))

  const attachment = (): Attachment => ({
    key: `ticket_${file.id}`,
    name: file.name,
    size: file.size,
    messageId: file.id,
    fetch: () => fetchFile(file),
    onSaved: () => (isSaved.value = true),
  })

  return {
    isSaved,
    open: () => opening.open(attachment()),
    save: () => opening.save(attachment()),
  }
}
