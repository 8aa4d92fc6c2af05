// What one preview shows. It holds the object URL of a file in memory, and revokes it when the preview closes or its
// owner ends.
import { onScopeDispose, shallowRef } from 'vue'
import { buildMediaLoaderUrl } from '#ui/files/fileNames.ts'

export interface Preview {
  src: string
  fileName: string
  /** Empty while the file isn't on the disk. */
  localPath: string
}

export function useMediaPreview() {
  const preview = shallowRef<Preview>()
  let previewBlobUrl: string | undefined
  let isGone = false

  function closePreview(): void {
    if (previewBlobUrl) URL.revokeObjectURL(previewBlobUrl)
    preview.value = previewBlobUrl = undefined
  }

  function openPreviewFromPath(localPath: string, fileName: string): void {
    closePreview()
    preview.value = { src: buildMediaLoaderUrl(localPath), fileName, localPath }
  }

  /**
   * Opens a preview of a file that isn't saved yet. The function that it gives tells this preview, and no later one,
   * where the file was saved.
   */
  function openPreviewFromBlob(blob: Blob, fileName: string): (localPath: string) => void {
    closePreview()
    const src = isGone ? undefined : (previewBlobUrl = URL.createObjectURL(blob))
    if (src) preview.value = { src, fileName, localPath: '' }
    return (localPath) => {
      if (src && preview.value?.src === src) preview.value = { src, fileName, localPath }
    }
  }

  onScopeDispose(() => {
    isGone = true
    closePreview()
  })

  return { preview, openPreviewFromPath, openPreviewFromBlob, closePreview }
}
