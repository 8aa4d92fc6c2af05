// Which picture stands for a file, and the pictures that were fetched: rows are made again at every scroll.
import { extensionOf } from '#ui/files/fileNames.ts'
import { ErrorCode, TransferFailure } from '#ui/files/transferFailure.ts'
import { onEnd } from '#ui/foundation/endings.ts'
import { logger } from '#ui/foundation/logger.ts'
import { isSmallEnough } from '#ui/foundation/pictures/strangersPicture.ts'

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

/**
 * The type as which a file can be drawn. An SVG shows only when it is opened: a few lines of one can hold up the page
 * for ever.
 */
function drawnType(file: ThumbnailFile): string | undefined {
  const type = /^(?:image|gif)/.test(file.type) ? pictureType(file.name) : undefined
  return type === 'svg+xml' ? undefined : type
}

export const localPicture = (file: ThumbnailFile): Blob | undefined =>
  !file.id && file.content instanceof Blob && drawnType(file) ? file.content : undefined

export interface RemotePicture {
  id: string
  type: string
  isOriginal: boolean
}

const thumbnailOf = ({ thumbnail }: ThumbnailFile): RemotePicture | undefined =>
  thumbnail ? { id: thumbnail, type: 'jpeg', isOriginal: false } : undefined

/** What to fetch for a file that the service has. A GIF is fetched itself, since its thumbnail would stand still. */
export function remotePicture(file: ThumbnailFile, createFromOriginal: boolean): RemotePicture | undefined {
  const type = createFromOriginal ? drawnType(file) : undefined
  if (file.id && type && (file.type.endsWith('gif') || !file.thumbnail))
    return { id: file.id, type, isOriginal: true }
  return thumbnailOf(file)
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

async function download<File extends ThumbnailFile>(
  service: ThumbnailService<File>,
  file: File,
  { id, type, isOriginal }: RemotePicture,
): Promise<string | undefined> {
  try {
    const { src } = await service.downloadThumbnail(file, isOriginal)
    const address = `data:image/${type};base64,${src}`
    if (!(await isSmallEnough(address))) throw new TransferFailure(ErrorCode.TOO_LARGE)
    return remember(id, address)
  } catch (error) {
    logger.chat.error('Error downloading thumbnail', { error })
    if (!(error instanceof TransferFailure && error.code === ErrorCode.TOO_LARGE)) return undefined
    const small = isOriginal ? thumbnailOf(file) : undefined
    const address = small ? await fetchPicture(service, file, small) : ''
    return address === undefined ? undefined : remember(id, address)
  }
}

/** The picture's data address; nothing after a failure. For what is too large its thumbnail, or an empty address. */
export function fetchPicture<File extends ThumbnailFile>(
  service: ThumbnailService<File>,
  file: File,
  picture: RemotePicture,
): Promise<string | undefined> {
  const { id } = picture
  const fetched = fetching.get(id) ?? download(service, file, picture).finally(() => fetching.delete(id))
  fetching.set(id, fetched)
  return fetched
}
