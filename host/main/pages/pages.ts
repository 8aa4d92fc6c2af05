// Serves the built pages as `app://webapp/…`, and knows which origins are the program's own.
import { protocol, type CustomScheme } from 'electron'
import { existsSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { extname, join, sep } from 'node:path'
import { buildCsp } from '#host/main/pages/contentSecurityPolicy.ts'
import { devSettings } from '#host/main/devSettings.ts'

const scheme = 'app'
/** The origin of the program's own pages. */
export const pageOrigin = devSettings.server ? new URL(devSettings.server).origin : `${scheme}://webapp`

const types: Record<string, string> = {
  '.css': 'text/css',
  '.html': 'text/html; charset=utf-8',
  '.ico': 'image/x-icon',
  '.js': 'text/javascript',
  '.json': 'application/json',
  '.mp3': 'audio/mpeg',
  '.png': 'image/png',
  '.svg': 'image/svg+xml',
  '.wasm': 'application/wasm',
  '.woff2': 'font/woff2',
}

/** What Chromium has to know of the scheme before the program is ready. */
export const pageScheme: CustomScheme = {
  scheme,
  // Sounds play only from a scheme that streams.
  privileges: {
    standard: true,
    secure: true,
    supportFetchAPI: true,
    allowServiceWorkers: true,
    stream: true,
    // Chromium keeps the code that it has compiled for the next start.
    codeCache: true,
  },
}

let pagesFolder = ''

/** Whether the build has a page such as `/dashboard.html`; a development server is taken to have all. */
export const hasPage = (path: string): boolean =>
  devSettings.server !== undefined || existsSync(join(pagesFolder, path))

/** Serves the built pages in `folder`. */
export function servePages(folder: string): void {
  pagesFolder = folder
  const policy = buildCsp()
  protocol.handle(scheme, async ({ url }) => {
    const address = new URL(url)
    const page = address.host === 'webapp' ? await readPage(folder, address.pathname) : undefined
    if (!page) return new Response('Not Found', { status: 404 })
    const type = types[page.extension] ?? 'application/octet-stream'
    const headers = new Headers({ 'Content-Type': type, 'Content-Length': String(page.content.length) })
    if (page.extension === '.html') headers.set('Content-Security-Policy', policy)
    // An asset may be kept for ever, since its name changes with its content. Chromium keeps compiled code only for
    // what it may keep.
    if (address.pathname.startsWith('/assets/')) headers.set('Cache-Control', 'max-age=31536000, immutable')
    return new Response(page.content, { headers })
  })
}

/**
 * The file for a path in the pages' folder. Any other path outside the assets, even one with a dot, is a place inside
 * the main page.
 */
async function readPage(folder: string, path: string): Promise<PageFile | undefined> {
  const file = extname(path) ? await readFileIn(folder, path) : undefined
  return file ?? (path.startsWith('/assets/') ? undefined : readFileIn(folder, '/index.html'))
}

interface PageFile {
  content: Uint8Array<ArrayBuffer>
  extension: string
}

async function readFileIn(folder: string, path: string): Promise<PageFile | undefined> {
  try {
    const file = join(folder, decodeURIComponent(path))
    return file.startsWith(folder + sep)
      ? { content: await readFile(file), extension: extname(path) }
      : undefined
  } catch {
    return undefined
  }
}

/** The address of a place in the main page, or of another page such as `/dashboard.html`. */
export const pageAddress = (path = '/'): string => new URL(path, devSettings.server ?? `${pageOrigin}/`).href

export const isOwnOrigin = (candidate: string): boolean => candidate === pageOrigin

export function isOwnPage(url: string): boolean {
  if (!URL.canParse(url)) return false
  const { protocol, host } = new URL(url)
  return isOwnOrigin(`${protocol}//${host}`)
}
