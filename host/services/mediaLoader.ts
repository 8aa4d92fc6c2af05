// Serves downloaded files to the pages as `media-loader://local/PATH`, so that pictures and videos are shown straight
// from disk. A video is sent as far as its player wants it, from wherever the player seeks to.
import { protocol, type CustomScheme } from 'electron'
import { createReadStream } from 'node:fs'
import { realpath, stat } from 'node:fs/promises'
import { extname } from 'node:path'
import { Readable } from 'node:stream'
import { isOwnOrigin, pageOrigin } from '#host/main/pages/pages.ts'
import { isPathWithin, localPathOf, mayResolve, MAX_FULL_READ_BYTES } from '#host/services/localFiles.ts'

const MEDIA_LOADER_SCHEME = 'media-loader'

/** What Chromium has to know of the scheme before the program is ready. */
export const mediaLoaderScheme: CustomScheme = {
  scheme: MEDIA_LOADER_SCHEME,
  privileges: { standard: true, secure: true, supportFetchAPI: true, corsEnabled: true, stream: true },
}

const CONTENT_TYPES: Record<string, string> = {
  '.mp4': 'video/mp4',
  '.webm': 'video/webm',
  '.ogg': 'video/ogg',
  '.mov': 'video/quicktime',
  '.mkv': 'video/x-matroska',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.png': 'image/png',
  '.gif': 'image/gif',
  '.webp': 'image/webp',
  '.pdf': 'application/pdf',
}

/** `getFolder` gives the chat download folder of the moment. */
export function registerMediaLoaderProtocol(getFolder: () => string): void {
  protocol.handle(MEDIA_LOADER_SCHEME, (request) => handleMediaLoaderRequest(request, getFolder()))
}

export async function handleMediaLoaderRequest(
  { url, headers, initiatorOrigin }: Request & { initiatorOrigin?: string },
  chatDownloadFolderPath: string,
): Promise<Response> {
  // Electron lets every origin read this scheme, and sign-on windows and foreign frames share our session.
  if (initiatorOrigin !== undefined && !isOwnOrigin(initiatorOrigin)) return refuse(403, 'Forbidden')
  const path = localPathOf(url)
  if (!mayResolve(path, chatDownloadFolderPath)) return refuse(403, 'Forbidden')
  const file = await realpath(path).catch(() => undefined)
  if (file === undefined) return refuse(404, 'Not Found')
  if (!(await isPathWithin(file, chatDownloadFolderPath))) return refuse(403, 'Forbidden')
  const facts = await stat(file).catch(() => undefined)
  if (!facts?.isFile()) return refuse(404, 'Not Found')

  const { size } = facts
  const range = headers.get('Range')
  if (range === null)
    return size > MAX_FULL_READ_BYTES
      ? refuse(413, 'Request Entity Too Large')
      : send(file, { start: 0, end: size - 1 })

  const asked = /bytes=(\d*)-(\d*)/.exec(range)
  if (!asked) return refuse(400, 'Bad Request')
  const part = choosePart(asked[1] ?? '', asked[2] ?? '', size)
  return part
    ? send(file, part, `bytes ${part.start}-${part.end}/${size}`)
    : refuse(416, 'Range Not Satisfiable', { 'Content-Range': `bytes */${size}` })
}

interface Part {
  start: number
  /** The last byte that belongs to it. */
  end: number
}

/** Players ask for everything from a place on, however large the file: they get what one answer may hold. */
function choosePart(first: string, last: string, size: number): Part | undefined {
  const isSuffix = first === '' && last !== ''
  const start = isSuffix ? Math.max(0, size - Number(last)) : Number(first)
  const end = isSuffix || last === '' ? size - 1 : Number(last)
  const part = { start, end: Math.min(end, size - 1, start + MAX_FULL_READ_BYTES - 1) }
  return part.end >= part.start ? part : undefined
}

function send(file: string, part: Part, contentRange?: string): Response {
  const length = part.end - part.start + 1
  const headers = new Headers({
    'Content-Type': CONTENT_TYPES[extname(file).toLowerCase()] ?? 'application/octet-stream',
    'Content-Length': String(length),
    'Accept-Ranges': 'bytes',
    'Access-Control-Allow-Origin': pageOrigin,
  })
  if (contentRange !== undefined) headers.set('Content-Range', contentRange)
  const body = length > 0 ? (Readable.toWeb(createReadStream(file, part)) as ReadableStream) : null
  return new Response(body, { status: contentRange === undefined ? 200 : 206, headers })
}

const refuse = (status: number, words: string, headers?: Record<string, string>) =>
  new Response(words, { status, headers })
