// The figures of a file's card: its size in words, and the box of its picture.
import type { FileRecord } from '#ui/chat/records/fileRecord.ts'
import { resizeDimensions } from '#ui/widgets/attachments/fileKinds.ts'
import { localPicture, remotePicture } from '#ui/widgets/attachments/thumbnails.ts'

export function formattedFileSize(size: number): string {
  if (size > 1024 ** 2) return `${(size / 1024 ** 2).toFixed(2)} MB`
  return size > 1024 ? `${(size / 1024).toFixed(2)} KB` : `${size} Bytes`
}

/** For a picture whose size nobody has told. It is kept when the picture comes, so that no row moves. */
const UNKNOWN_BOX: [number, number] = [240, 160]
/** A sliver of a picture is still something to click. */
const SHORTEST_SIDE_PX = 60

/** None for a file without a picture. `measured` is the size of the user's own file while that is being sent. */
export function pictureBox(
  file: FileRecord,
  measured?: readonly number[],
): [width: number, height: number] | undefined {
  if (!localPicture(file) && !remotePicture(file, true)) return undefined
  const size = resizeDimensions(
    typeof file.thumb_dim === 'string' ? file.thumb_dim.split('x') : (measured ?? []),
  )
  const [width, height] = size.every((side) => side > 0) ? size : UNKNOWN_BOX
  return [Math.max(width, SHORTEST_SIDE_PX), Math.max(height, SHORTEST_SIDE_PX)]
}
