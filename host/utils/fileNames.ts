// Names for files that come from outside: usable on every system, and never the name of another file.
import { existsSync } from 'node:fs'
import { parse } from 'node:path'

/** The last part of the name, without what a system reserves for itself. */
export function safeFileName(name: string): string {
  const base = name.replace(/^.*[\\/]/s, '')
  const usable = base.replace(/[<>:"|?*\u0000-\u001f]/g, '_').replace(/[. ]+$/, '')
  if (usable === '') return 'download'
  return /^(con|prn|aux|nul|com\d|lpt\d)(\.|$)/i.test(usable) ? `_${usable}` : usable
}

/** The path itself while it is free, otherwise the first free one of "name (1).pdf", "name (2).pdf" … */
export function dedupeFilePath(path: string, isTaken: (path: string) => boolean = existsSync): string {
  const { ext } = parse(path)
  const base = path.slice(0, path.length - ext.length)
  let free = path
  for (let number = 1; isTaken(free); number++) free = `${base} (${number})${ext}`
  return free
}
