// Which server the client talks to: the one that was typed, else the one that the e-mail address points to.
import { isDesktop } from '#ui/foundation/desktop.ts'
import { CVPROXY_PATH } from '#ui/session/cvproxy.wire.ts'

export interface ConnectionCandidate {
  host: string
  url: string
  /** A host that was given, or the e-mail's own domain. */
  isDirectFallback: boolean
}

/** The host to use when none is known. */
export function getDefaultHostname(): string {
  if (isDesktop || ['localhost', '127.0.0.1'].includes(location.hostname)) return ''
  return location.hostname
}

/** The page that a PBX served talks to it through the same port. */
export function buildWsUrl(host: string): string {
  const withPort = !isDesktop && host === location.hostname ? location.host : host
  return `wss://${withPort}${CVPROXY_PATH}`
}

/** A bare host, with or without a port, from what somebody typed or pasted. */
export function parseHostInput(text: string): string {
  return text
    .replace(/\s/g, '')
    .replace(/^[a-z]+:\/\//i, '')
    .replace(/[/?#\\].*$/, '')
    .replace(/^.*@/, '')
}

/** The domain of an e-mail address, or empty text. */
export function extractSrvHost(email: string): string {
  return email.includes('@') ? parseHostInput(email).toLowerCase() : ''
}

/** The servers to try, in order. Empty when nothing tells where to look. */
export function resolveHosts(host: string, email: string): ConnectionCandidate[] {
  const found = host || (isDesktop ? extractSrvHost(email) : location.hostname)
  return found ? [{ host: found, url: buildWsUrl(found), isDirectFallback: true }] : []
}
