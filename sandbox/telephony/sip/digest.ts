// How a phone proves that it knows its extension's secret (RFC 2617, as SIP uses it).
import { createHash } from 'node:crypto'
import type { SipMessage } from './message.ts'

const REALM = 'corvane'

const md5 = (...parts: string[]) => createHash('md5').update(parts.join(':')).digest('hex')

export function challenge(nonce: string): string {
  return `Digest realm="${REALM}", nonce="${nonce}", algorithm=MD5, qop="auth"`
}

export function isAuthorised(request: SipMessage, nonce: string, user: string, secret: string): boolean {
  const field = (name: string) =>
    new RegExp(`[ ,]${name}="?([^",]*)`).exec(request.header('Authorization'))?.[1] ?? ''
  const asked = md5(request.method, field('uri'))
  return (
    field('response') === md5(md5(user, REALM, secret), nonce, field('nc'), field('cnonce'), 'auth', asked)
  )
}
