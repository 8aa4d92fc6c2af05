// Which picture stands for a file, and the pictures that were fetched: rows are made again at every scroll.
import { onEnd } from '#ui/foundation/endings.ts'
import { logger } from '#ui/foundation/logger.ts'
import { extensionOf } from '#ui/widgets/attachments/fileNames.ts'

export interface ThumbnailFile {
  /** None until it is uploaded. */
  id?: string | null
  name: string
  /** A kind ("image", "gif") or a MIME type. */
  type: string
  /** The id of a small picture that the server made. */
  thumbnail?: string | null
  /** The file on this computer, while it is being sent. */
  content?: unknown
}

/** The file service: `FileSharingModule`. */
export interface ThumbnailService<File> {
  /** Answers with Base64. */
  downloadThumbnail(file: File, downloadOriginal: boolean): Promise<{ src: string }>
}

const extensionsByType = {
  apng: 'apng',
  bmp: 'bmp',
  gif: 'gif',
  'x-icon': 'ico cur',
  jpeg: 'jpg jpeg jfif pjpeg pjp',
  png: 'png',
  'svg+xml': 'svg',
  tiff: 'tif tiff',
  webp: 'webp',
}

const pictureType = (name: string) =>
  Object.entries(extensionsByType).find(([, extensions]) =>
    extensions.split(' ').includes(extensionOf(name)),
  )?.[0]

const isPicture = (file: ThumbnailFile) =>
  /^(?:image|gif)/.test(file.type) && pictureType(file.name) !== undefined

export const localPicture = (file: ThumbnailFile): Blob | undefined =>
  !file.id && file.content instanceof Blob && isPicture(file) ? file.content : undefined

export interface RemotePicture {
  id: string
  type: string
  isOriginal: boolean
}

/** A GIF's thumbnail would stand still. */
export function remotePicture(file: ThumbnailFile, createFromOriginal: boolean): RemotePicture | undefined {
  if (file.id && createFromOriginal && isPicture(file) && (file.type.endsWith('gif') || !file.thumbnail))
    return { id: file.id, type: pictureType(file.name) ?? '', isOriginal: true }
  return file.thumbnail ? { id: file.thumbnail, type: 'jpeg', isOriginal: false } : undefined
}

const CACHE_CHARACTERS = 32_000_000
/** Data addresses by file id, the one used last at the end. */
const cache = new Map<string, string>()
const fetching = new Map<string, Promise<string | undefined>>()
let cachedCharacters = 0
onEnd('user', () => {
  cache.clear()
  cachedCharacters = 0
})

export function cachedPicture(id: string): string | undefined {
  const address = cache.get(id)
  if (address && cache.delete(id)) cache.set(id, address)
  return address
}

function remember(id: string, address: string): string {
  cache.set(id, address)
  cachedCharacters += address.length
  for (const [oldest, { length }] of cache) {
    if (cachedCharacters <= CACHE_CHARACTERS) break
    cache.delete(oldest)
    cachedCharacters -= length
  }
  return address
}

/** Nothing after a failure. */
export function fetchPicture<File>(
  service: ThumbnailService<File>,
  file: File,
  { id, type, isOriginal }: RemotePicture,
): Promise<string | undefined> {
  const picture =
    fetching.get(id) ??
    service
      .downloadThumbnail(file, isOriginal)
      .then(({ src }) => remember(id, `data:image/${type};base64,${src}`))
      .catch((error: unknown) => {
        logger.chat.error('Error downloading thumbnail', { error })
        return undefined
      })
      .finally(() => fetching.delete(id))
  fetching.set(id, picture)
  return picture
}
