// The token by which an assistant proves that the user has let it in. It lies encrypted in the settings.
import { createHash, randomBytes, timingSafeEqual } from 'node:crypto'
import { decrypt, encrypt } from '#host/services/accountSecrets.ts'
import type { Settings } from '#host/services/settings.ts'

const TOKEN_SETTINGS_KEY = 'mcp.token'
const SCHEME = 'Bearer '

/** Of equal length for all texts, so that the time of a comparison tells nothing about the token. */
const digest = (text: string) => createHash('sha256').update(text).digest()

export class AssistantToken {
  readonly #settings: Settings
  #current = ''

  constructor(settings: Settings) {
    this.#settings = settings
  }

  /** A stored one that can't be read any more gives way to a new one. */
  async getOrCreate(): Promise<string> {
    const stored = this.#settings.get(TOKEN_SETTINGS_KEY)
    const known = stored ? (await decrypt(stored)).result : ''
    // It was replaced meanwhile, and must not come back.
    if (stored !== this.#settings.get(TOKEN_SETTINGS_KEY)) return this.getOrCreate()
    if (!known) return this.rotate()
    return (this.#current = known)
  }

  /** From the next request on only the new one counts. */
  async rotate(): Promise<string> {
    const made = randomBytes(32).toString('base64url')
    const encrypted = await encrypt(made)
    if (!encrypted) throw new Error('This computer has no place where a secret can be kept')
    this.#settings.set(TOKEN_SETTINGS_KEY, encrypted)
    return (this.#current = made)
  }

  /** @param authorization the whole header */
  readonly verify = (authorization: string): boolean =>
    this.#current !== '' && timingSafeEqual(digest(authorization), digest(SCHEME + this.#current))
}
