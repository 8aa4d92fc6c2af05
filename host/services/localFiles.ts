// Reads downloaded files for the pages, and tells whether a file really lies where pages may reach.
import { readFile, realpath, stat } from 'node:fs/promises'
import path from 'node:path'
import * as z from 'zod'
import { handle } from '#host/main/requests.ts'

/** The most that is handed over in one piece. */
export const MAX_FULL_READ_BYTES = 200 * 1024 * 1024

/** `getFolder` gives the chat download folder of the moment. */
export function setupLocalFileService(getFolder: () => string): void {
  handle('readLocalFile', { from: ['main'], args: [z.string()] }, ([url]) => readLocalFile(url, getFolder()))
}

async function readLocalFile(url: string, folder: string): Promise<Uint8Array> {
  const asked = localPathOf(url)
  if (!mayResolve(asked, folder)) throw new Error('Forbidden')
  const file = await realpath(asked).catch(() => undefined)
  if (file === undefined) throw new Error('Not Found')
  if (!(await isPathWithin(file, folder))) throw new Error('Forbidden')
  const { size } = await stat(file)
  if (size > MAX_FULL_READ_BYTES) throw new Error('Request Entity Too Large')
  return readFile(file)
}

/** The path in an address such as `media-loader://local/C%3A/Users/a/x%20y.pdf`. */
export function localPathOf(url: string, platform = process.platform): string {
  const decoded = decodeURIComponent(new URL(url).pathname)
  // "/C:/Users" means the drive; "//server/share" is a network folder as it stands.
  return platform === 'win32' ? decoded.replace(/^\/(?=[a-z]:)/i, '') : decoded
}

/**
 * Windows contacts the server of a network path as soon as anybody asks about it, and offers it the user's sign-in. So
 * only paths on a drive, or on the share of the folder itself, are looked at.
 */
export function mayResolve(asked: string, folder: string, platform = process.platform): boolean {
  if (platform !== 'win32' || /^[a-z]:[\\/]/i.test(asked)) return true
  const shareOf = (place: string) =>
    /^\\\\[^\\?.][^\\]*\\[^\\]+/.exec(path.win32.normalize(place).toLowerCase())?.[0]
  const share = shareOf(asked)
  return share !== undefined && share === shareOf(folder)
}

/** Whether a path is the folder or lies inside it. The path has to be canonical: with all links resolved. */
export async function isPathWithin(childRealPath: string, folder: string): Promise<boolean> {
  return contains(await realpathBase(folder), childRealPath)
}

export function contains(base: string, child: string, rules: path.PlatformPath = path): boolean {
  const way = rules.relative(base, child)
  return way !== '..' && !way.startsWith(`..${rules.sep}`) && !rules.isAbsolute(way)
}

/** The canonical path of a folder, also of one that doesn't exist yet: its nearest ancestor that does decides. */
async function realpathBase(folder: string): Promise<string> {
  const absolute = path.resolve(folder)
  for (let existing = absolute; ; existing = path.dirname(existing)) {
    try {
      return path.join(await realpath(existing), path.relative(existing, absolute))
    } catch {
      if (existing === path.dirname(existing)) return absolute
    }
  }
}
