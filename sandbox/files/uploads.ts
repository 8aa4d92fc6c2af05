// What a file service tells of an upload: a name of its own, what kind of file it is, and a small picture of it.
import { randomUUID } from 'node:crypto'
import { extname } from 'node:path'
import mime from 'mime'
import { convert } from './ffmpeg.ts'

export interface SmallPicture {
  /** The picture as JPEG. */
  bytes: Uint8Array<ArrayBuffer>
  /** Width and height, such as "320x240". */
  size: string
}

const FIT = "-vf scale='min(480,iw)':'min(480,ih)':force_original_aspect_ratio=decrease"
const START_OF_FRAME = Buffer.from([0xff, 0xc0, 0x00])

function kindOf(name: string): string {
  const type = mime.getType(name) ?? ''
  if (type === 'image/gif') return 'gif'
  if (type === 'application/pdf') return 'pdf'
  return /^(image|audio|video)\//.exec(type)?.[1] ?? 'other'
}

/** Makes a small picture of a file; none of one that can't be decoded. */
async function shrink(source: Uint8Array): Promise<SmallPicture | undefined> {
  const options = `-i pipe:0 -frames:v 1 ${FIT} -q:v 4 -f mjpeg pipe:1`
  const jpeg = await convert(source, options).catch(() => Buffer.alloc(0))
  const at = jpeg.indexOf(START_OF_FRAME)
  if (at < 0) return undefined
  const size = `${jpeg.readUInt16BE(at + 7)}x${jpeg.readUInt16BE(at + 5)}`
  return { bytes: Uint8Array.from(jpeg), size }
}

export async function examine(
  name: string,
  bytes: Uint8Array,
  type = kindOf(name),
): Promise<{ id: string; type: string; small: SmallPicture | undefined }> {
  const id = randomUUID() + extname(name).replace(/[^.\w]/g, '')
  const isSeen = ['image', 'gif', 'video'].includes(type)
  return { id, type, small: isSeen ? await shrink(bytes) : undefined }
}
