// How a phone proves that it knows its extension's secret (RFC 2617, as SIP uses it).
import { createHash } from 'node:crypto'
import { sipChallenge } from '#sandbox/accent/sip.ts'

const REALM = 'corvane'

const md5 = (...parts: string[]) => createHash('md5').update(parts.join(':')).digest('hex')

export const challenge = (nonce: string): string => sipChallenge(REALM, nonce)

const fieldIn = (proof: string, name: string) => new RegExp(`[ ,]${name}="?([^",]*)`).exec(proof)?.[1] ?? ''

export const nonceIn = (proof: string): string => fieldIn(proof, 'nonce')

/** @param proof the header with which the phone answers the challenge */
export function isAuthorised(method: string, proof: string, user: string, secret: string): boolean {
  const field = (name: string) => fieldIn(proof, name)
  const counted = field('qop') ? [field('nc'), field('cnonce'), 'auth'] : []
  const asked = md5(method, field('uri'))
  return field('response') === md5(md5(user, REALM, secret), field('nonce'), ...counted, asked)
}
