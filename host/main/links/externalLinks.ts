// Hands links that lead out of the program to the desktop, which opens them with its browser or mail program.
import { shell } from 'electron'
import { log } from '#host/services/log/log.ts'

const SAFE_PROTOCOLS = ['https:', 'http:', 'mailto:']

export function openExternalSafe(url: string): void {
  if (!URL.canParse(url) || !SAFE_PROTOCOLS.includes(new URL(url).protocol)) return
  shell.openExternal(url).catch((error: unknown) => log.error('Failed to open a link:', error))
}
