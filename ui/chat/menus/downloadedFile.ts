// Whether the file of the message whose menu is open is in the download folder.
import { shallowRef, watch } from 'vue'
import type { Message } from '#ui/chat/records/message.ts'
import { getStoredFileName } from '#ui/files/localCopies.ts'
import { desktopAPI } from '#ui/foundation/desktop.ts'
import { contextmenu } from '#ui/widgets/contextMenu/slots.ts'

/**
 * The file's name in the download folder, or empty. Null while the host is asked: the menu waits for it, since its
 * entries would otherwise move under the pointer.
 */
export const downloadedAs = shallowRef<string | null>('')

async function findDownload({ id, file }: Message): Promise<string> {
  const name = await getStoredFileName(id)
  return name && file && (await desktopAPI?.isFileAlreadyDownloaded(name, file.size)) ? name : ''
}

watch(
  () => contextmenu.messageContextMenuData,
  async (opened) => {
    downloadedAs.value = ''
    if (!desktopAPI || !opened?.message.isFileType) return
    downloadedAs.value = null
    const name = await findDownload(opened.message).catch(() => '')
    if (opened === contextmenu.messageContextMenuData) downloadedAs.value = name
  },
  { immediate: true, flush: 'sync' },
)
