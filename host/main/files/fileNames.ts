// Names for files that come from outside: usable on every system, and never the name of another file.
import { existsSync } from 'node:fs'
import { parse } from 'node:path'

/** File systems take 255 bytes; the rest is room for " (n)" and for the ending of an unfinished download. */
const MAX_NAME_BYTES = 235
/** What is longer is no ending, but a name with a dot in it. */
const MAX_ENDING_LENGTH = 16

/** The last part of the name, without what a system reserves for itself. */
export function safeFileName(name: string): string {
  const base = name.replace(/^.*[\\/]/s, '')
  const usable = shorten(base.replace(/[<>:"|?*\u0000-\u001f]/g, '_')).replace(/[. ]+$/, '')
  if (usable === '') return 'download'
  return /^(con|prn|aux|nul|com\d|lpt\d)(\.|$)/i.test(usable) ? `_${usable}` : usable
}

/** Cuts a name that is too long, between characters, and keeps its ending. */
function shorten(name: string): string {
  const { ext } = parse(name)
  const ending = ext.length <= MAX_ENDING_LENGTH ? ext : ''
  const stem = name.slice(0, name.length - ending.length)
  const room = new Uint8Array(MAX_NAME_BYTES - Buffer.byteLength(ending))
  return stem.slice(0, new TextEncoder().encodeInto(stem, room).read) + ending
}

/** The path itself while it is free, otherwise the first free one of "name (1).pdf", "name (2).pdf" … */
export function dedupeFilePath(path: string, isTaken: (path: string) => boolean = existsSync): string {
  const { ext } = parse(path)
  const base = path.slice(0, path.length - ext.length)
  let free = path
  for (let number = 1; isTaken(free); number++) free = `${base} (${number})${ext}`
  return free
}
