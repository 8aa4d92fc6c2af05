// The tokens that outlive a run of the page, each under its one key.

const TokenType = { ACCESS: 'access-token', REFRESH: 'refresh-token' } as const

const AUTH_TOKEN = 'auth-token'
const SSO_TOKEN = 'sso-token'
const OMNI_TOKEN = 'omni-token'

/** The client proxy's token for signing in again, kept with `setItem`. */
export const PROXY_TOKEN = 'cvpws'

/** Each user has one of a kind. */
const tokenFamilies = Object.values(TokenType).map((type) => `${type}-`)

const ONE_DAY = 86_400_000

export class TokenStorageService {
  /** Keeps a value for one day. An empty value changes nothing. */
  static setItem(key: string, value: unknown): void {
    if (value === '' || value === null || value === undefined || value === false) return
    const bytes = new TextEncoder().encode(JSON.stringify({ value, expiry: Date.now() + ONE_DAY }))
    localStorage.setItem(key, btoa(String.fromCharCode(...bytes)))
  }

  /** What `setItem` kept, or null; what has expired is removed. */
  static getItem(key: string): unknown {
    const stored = localStorage.getItem(key)
    if (stored === null) return null
    const item = readItem(stored)
    if (!item) return null
    if (Date.now() <= item.expiry) return item.value
    localStorage.removeItem(key)
    return null
  }

  static removeItem(key: string): void {
    localStorage.removeItem(key)
  }

  /** Everything that would sign somebody in. */
  static removeAll(): void {
    const ofUsers = Object.keys(localStorage).filter((key) =>
      tokenFamilies.some((family) => key.startsWith(family)),
    )
    for (const key of [AUTH_TOKEN, SSO_TOKEN, OMNI_TOKEN, PROXY_TOKEN, ...ofUsers])
      localStorage.removeItem(key)
  }

  /** The proxy token, or null once it has expired. */
  static getProxyToken(): string | null {
    const token = TokenStorageService.getItem(PROXY_TOKEN)
    return typeof token === 'string' && token ? token : null
  }

  /** The token by which the second factor remembers this device. */
  static getAuthToken(): string | null {
    return localStorage.getItem(AUTH_TOKEN)
  }

  static setAuthToken(token: string): void {
    localStorage.setItem(AUTH_TOKEN, token)
  }

  static removeAuthToken(): void {
    localStorage.removeItem(AUTH_TOKEN)
  }

  /** Empty text means none. */
  static getSSOToken(): string | null {
    return localStorage.getItem(SSO_TOKEN)
  }

  static setSSOToken(token: string): void {
    localStorage.setItem(SSO_TOKEN, token)
  }

  /** The token of the contact-centre service. */
  static getOmniToken(): string | null {
    return localStorage.getItem(OMNI_TOKEN)
  }

  static setOmniToken(token: string): void {
    localStorage.setItem(OMNI_TOKEN, token)
  }

  static getAccessToken(userId: string): string | null {
    return localStorage.getItem(`${TokenType.ACCESS}-${userId}`)
  }

  static setAccessToken(userId: string, token: string): void {
    localStorage.setItem(`${TokenType.ACCESS}-${userId}`, token)
  }

  static getRefreshToken(userId: string): string | null {
    return localStorage.getItem(`${TokenType.REFRESH}-${userId}`)
  }

  static setRefreshToken(userId: string, token: string): void {
    localStorage.setItem(`${TokenType.REFRESH}-${userId}`, token)
  }

  static removeRestTokens(userId: string): void {
    for (const type of Object.values(TokenType)) localStorage.removeItem(`${type}-${userId}`)
  }
}

function readItem(stored: string): { value: unknown; expiry: number } | undefined {
  let text = stored
  try {
    text = new TextDecoder().decode(Uint8Array.from(atob(stored), (character) => character.charCodeAt(0)))
  } catch {
    // Kept as plain JSON text.
  }
  try {
    return JSON.parse(text) as { value: unknown; expiry: number }
  } catch {
    return undefined
  }
}
