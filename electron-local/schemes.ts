// Chromium can't learn a new scheme from outside. So `app://webapp/x` is served as `http://webapp.localhost/x`,
// which is as trusted an origin; this file turns one into the other wherever an address passes.
import { randomUUID } from 'node:crypto'

/**
 * The program's schemes in the order of registration. The first is the pages' own and leaves no trace in the host name.
 */
const schemes: string[] = []

/**
 * In the other schemes each path begins with a key, so that no other program can read what they serve. Each origin that
 * asks has its own key, which tells who asked. The program itself has no origin.
 */
const keys = new Map<string | undefined, string>()

function keyOf(initiator: string | undefined): string {
  const key = keys.get(initiator) ?? randomUUID()
  keys.set(initiator, key)
  return key
}

const splitKey = (path: string) => /^\/([^/?#]*)(.*)$/s.exec(path)?.slice(1) ?? []

/** The origin for which `toLocal` made this path. */
export function initiatorOf(path: string): string | undefined {
  const [key] = splitKey(path)
  return keys.entries().find(([, known]) => known === key)?.[0]
}

export function registerScheme(scheme: string): void {
  if (!schemes.includes(scheme)) schemes.push(scheme)
}

/** All schemes but the pages' own. */
export const otherSchemes = (): string[] => schemes.slice(1)

/** Patterns of the addresses that a page can't load until they are redirected. */
export const redirectedPatterns = (): string[] => otherSchemes().map((scheme) => `${scheme}:*`)

/** The address under which Chromium can load this one. */
export function toLocal(address: string, initiator?: string): string {
  const [, scheme = '', host = '', rest = ''] =
    /^([a-z][a-z0-9+.-]*):\/\/([^/?#]*)(.*)$/is.exec(address) ?? []
  const place = schemes.indexOf(scheme.toLowerCase())
  if (place < 0) return address
  return place === 0
    ? `http://${host}.localhost${rest}`
    : `http://${host}.${scheme}.localhost/${keyOf(initiator)}${rest}`
}

/** The address that the program knows for one of Chromium's; any other address stays as it is. */
export function fromLocal(address: string): string {
  const [, name, rest = ''] = /^http:\/\/([^/?#:]+)\.localhost(?::80)?(?=[/?#]|$)(.*)$/is.exec(address) ?? []
  if (name === undefined) return address
  const scheme = otherSchemes().find((other) => name.endsWith(`.${other}`))
  if (scheme === undefined) return `${schemes[0] ?? 'http'}://${name}${rest}`
  const [key, path = ''] = splitKey(rest)
  if (!keys.values().some((known) => known === key)) return address
  return `${scheme}://${name.slice(0, -scheme.length - 1)}${path}`
}

export const isServedHere = (address: string): boolean => fromLocal(address) !== address

/**
 * Lets a header's value mean to Chromium what it says about the program's own schemes. Pages also need the right to run
 * a text as code here, by which preload scripts reach them.
 */
export function localHeader(name: string, value: string): string {
  if (/^access-control-allow-origin$/i.test(name)) return toLocal(value)
  if (!/^content-security-policy$/i.test(name)) return value
  const policy = value.replace(/\bscript-src /i, "$&'unsafe-eval' ")
  return policy.replace(/(?<=\s)([a-z][a-z0-9+.-]*):(?=[\s;]|$)/gi, (source, scheme: string) =>
    schemes.includes(scheme) ? `${source} http://*.${scheme}.localhost` : source,
  )
}
