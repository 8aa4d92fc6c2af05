// Reads files of this computer for uploads and previews.
import { ErrorCode, TransferFailure } from '#ui/files/transferFailure.ts'
import { base64ToBytes } from '#ui/foundation/base64.ts'

export interface Dimensions {
  width: number
  height: number
}

/** A file that is about to be uploaded: its bytes are in `content`, or else in `dataUrl`. */
export interface LocalFile {
  name: string
  type?: string
  content?: unknown
  dataUrl?: string
}

const JPEG = 'image/jpeg'
const PICTURE_TYPES = new Map(
  Object.entries({
    jpg: JPEG,
    jpeg: JPEG,
    jfif: JPEG,
    pjpeg: JPEG,
    pjp: JPEG,
    png: 'image/png',
    gif: 'image/gif',
  }),
)

/** The MIME type of the pictures that thumbnails come as, by their extension. */
export const pictureTypeOf = (extension: string): string | undefined =>
  PICTURE_TYPES.get(extension.toLowerCase())

export function dataUrlToFile(dataUrl: string, fileName: string): File {
  const comma = dataUrl.indexOf(',')
  const type = /:(.*?);/.exec(dataUrl.slice(0, comma))?.[1] ?? ''
  return new File([base64ToBytes(dataUrl.slice(comma + 1))], fileName, { type })
}

/** The file itself, so that a large one never has to fit into memory. One that has gone since it was chosen fails. */
export async function bytesOf({ content, dataUrl = '', name }: LocalFile): Promise<Blob> {
  try {
    if (!(content instanceof Blob) && !dataUrl) throw new Error('No bytes')
    const file = content instanceof Blob ? content : dataUrlToFile(dataUrl, name)
    await read(file.slice(0, 1))
    return file
  } catch {
    throw new TransferFailure(ErrorCode.READ_ERROR)
  }
}

export const read = (file: Blob): Promise<ArrayBuffer> => file.arrayBuffer()

/** The file as a data address. */
export function readAsDataUrl(file: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader()
    reader.addEventListener('load', () => resolve(reader.result as string))
    reader.addEventListener('abort', () => reject(new TransferFailure(ErrorCode.ABORTED)))
    reader.addEventListener('error', () => reject(new TransferFailure(ErrorCode.READ_ERROR)))
    reader.readAsDataURL(file)
  })
}

export async function toBase64(file: Blob): Promise<string> {
  const address = await readAsDataUrl(file)
  return address.slice(address.indexOf(',') + 1)
}

/** Fails for other pictures than JPEG, PNG and GIF, and for broken ones. */
export async function getThumbnailDimensions(base64: string, fileExt: string): Promise<Dimensions> {
  const type = pictureTypeOf(fileExt)
  if (!type) throw new Error('No picture that can be measured')
  const picture = new Image()
  picture.src = `data:${type};base64,${base64}`
  await picture.decode()
  return { width: picture.naturalWidth, height: picture.naturalHeight }
}

/** The preview of a picture that is still being uploaded; `src` is Base64. */
export async function getThumbnail(
  file: LocalFile,
  fileExt: string,
): Promise<{ src: string; dimensions?: Dimensions }> {
  const src = await toBase64(await bytesOf(file))
  const dimensions = await getThumbnailDimensions(src, fileExt).catch(() => undefined)
  return dimensions ? { src, dimensions } : { src }
}
