// The figures of a file's card: its size in words, and the box of its picture.
import { toRaw } from 'vue'
import { resizeDimensions } from '#ui/files/fileKinds.ts'
import type { FileRecord } from '#ui/files/records/fileRecord.ts'
import { localPicture, remotePicture, type ThumbnailFile } from '#ui/files/thumbnails.ts'
import { hasFewFrames } from '#ui/foundation/pictures/strangersPicture.ts'

export function formattedFileSize(size: number): string {
  if (size > 1024 ** 2) return `${(size / 1024 ** 2).toFixed(2)} MB`
  return size > 1024 ? `${(size / 1024).toFixed(2)} KB` : `${size} Bytes`
}

/** The box for a picture of unknown size. It is kept when the picture comes, so that no row moves. */
const UNKNOWN_BOX: [number, number] = [240, 160]
/** The least width and height of a box, so that even a sliver of a picture can be clicked. */
const SHORTEST_SIDE_PX = 60

/** The sizes of the user's own pictures, until the file service has told them. */
const measured = new WeakMap<object, number[]>()

/**
 * Measures one of the user's own pictures. That is done before its message shows, so that the bubble doesn't grow when
 * the picture comes.
 */
export async function measurePicture(file: FileRecord): Promise<void> {
  const content = localPicture(file)
  if (!content || !(await hasFewFrames(content))) return
  const picture = new Image()
  picture.src = URL.createObjectURL(content)
  // The size is known as soon as the picture has loaded. Decoding a large photo as well would take too long.
  await new Promise((resolve) => (picture.onload = picture.onerror = resolve))
  URL.revokeObjectURL(picture.src)
  measured.set(toRaw(file), [picture.naturalWidth, picture.naturalHeight])
}

/** The size of a file's picture in its bubble; undefined for a file without one. */
export function pictureBox(
  file: ThumbnailFile & Partial<Pick<FileRecord, 'thumb_dim'>>,
  size = file.thumb_dim,
): [width: number, height: number] | undefined {
  if (!localPicture(file) && !remotePicture(file, true)) return undefined
  const fitted = resizeDimensions(
    typeof size === 'string' ? size.split('x') : (measured.get(toRaw(file)) ?? []),
  )
  const [width, height] = fitted.every((side) => side > 0) ? fitted : UNKNOWN_BOX
  return [Math.max(width, SHORTEST_SIDE_PX), Math.max(height, SHORTEST_SIDE_PX)]
}
