// Who this installation is to a PBX, and the proofs that it holds a token without sending the token itself.
import { v1 as timeBasedUuid } from 'uuid'
import { SettingsStorageService } from '#ui/foundation/settingsStorageService.ts'
import { serverNow } from '#ui/foundation/time/serverNow.ts'
import { store } from '#ui/state/store.ts'
import { bytesToHex, sha256Hex } from '#ui/foundation/signIn/authCrypto.ts'
import type { SsoProvider } from '#ui/session/identity/accounts.ts'
import { buildWebUrl } from '#ui/foundation/signIn/hosts.ts'
import { TokenStorageService } from '#ui/session/identity/tokenStorageService.ts'

const TOKEN_VALIDITY_MINUTES = 65

/**
 * Proves that the sender holds a token, without sending it. The proof is valid until `timestamp`, in seconds since the
 * epoch.
 */
export interface TokenProof {
  token: string
  timestamp: number
}

const currentHost = () => store.state.socket.serverIp

export const getSecondsSinceEpoch = (): number => Math.floor(Date.now() / 1000)

export function getDeviceIdentifier(): string {
  const stored = SettingsStorageService.deviceIdentifier.get()
  if (stored) return stored
  const identifier = timeBasedUuid()
  SettingsStorageService.deviceIdentifier.set(identifier)
  return identifier
}

/** The UIDs that are being made, by server, so that whoever asks meanwhile gets the same one. */
const making = new Map<string, Promise<string>>()

/** This installation's one identity towards a server. `additionalInfo` counts only when it is made. */
export async function getOrGenerateDeviceUid(
  additionalInfo: string | number,
  host: string = currentHost(),
): Promise<string> {
  if (!host) return ''
  const stored = SettingsStorageService.userDeviceUid(host).get()
  if (stored) return stored
  const made = making.get(host) ?? sha256Hex(`${getDeviceIdentifier()}.${additionalInfo}.${host}`)
  making.set(host, made)
  SettingsStorageService.userDeviceUid(host).set(await made)
  making.delete(host)
  return made
}

export const getOrGenerateDeviceUidForTFA = (): Promise<string> =>
  getOrGenerateDeviceUid(store.getters['socket/getDecodedUserEmail'])

export const getOrGenerateDeviceUidForSSOLogin = (host?: string): Promise<string> =>
  getOrGenerateDeviceUid(Date.now(), host || currentHost())

/** Gives the UID that is stored, and makes none: it is empty where there is none yet. */
export const getDeviceInfo = (): { deviceUid: string; deviceName: string } => ({
  deviceUid: SettingsStorageService.userDeviceUid(currentHost()).get() ?? '',
  deviceName: navigator.userAgent,
})

export async function encryptAuthToken(token: string): Promise<TokenProof> {
  const timestamp = Math.floor(serverNow() / 1000) + TOKEN_VALIDITY_MINUTES * 60
  const bytes = new TextEncoder()
  const algorithm = { name: 'HMAC', hash: 'SHA-256' }
  // An empty key is refused by the browser's import; the same digest comes from a block of zeros.
  const keyBytes = token ? bytes.encode(token) : new Uint8Array(64)
  const key = await crypto.subtle.importKey('raw', keyBytes, algorithm, false, ['sign'])
  const digest = await crypto.subtle.sign('HMAC', key, bytes.encode(`${token}.${timestamp}`))
  return { token: bytesToHex(new Uint8Array(digest)), timestamp }
}

async function getTokenHash(userToken: string): Promise<string> {
  const deviceUid = await getOrGenerateDeviceUidForSSOLogin()
  const { token, timestamp } = await encryptAuthToken(userToken)
  return btoa(`${deviceUid}.${timestamp}.${token}`)
}

/** For services that take the API token of the signed-in user. */
export const getApiTokenHash = (): Promise<string> => getTokenHash(store.getters['socket/getDecodedApiToken'])

export const getSSOApiTokenHash = (ssoToken: string): Promise<string> => getTokenHash(ssoToken)

/** The cookie that opens the self-care portal without another second factor; empty where none was asked for. */
export async function getVarnokSessionDataCookie(): Promise<string> {
  const authToken = TokenStorageService.getAuthToken()
  if (!authToken) return ''
  const device_uid = await getOrGenerateDeviceUidForSSOLogin()
  const { token, timestamp } = await encryptAuthToken(authToken)
  return btoa(JSON.stringify({ device_uid, timestamp, token }))
}

/** An agent PIN as it is sent and remembered; empty for no PIN. */
export const hashAgentPIN = async (pin: unknown): Promise<string> =>
  typeof pin === 'string' && pin ? sha256Hex(pin) : ''

/** The provider's name for requests. */
export function serializeSsoProvider(provider: SsoProvider | null | undefined): string {
  const name = typeof provider === 'string' ? provider : (provider?.provider ?? '')
  return name === 'azuread' ? 'azureadv2' : name
}

/** Where a single sign-on starts. */
export async function generateSsoUrl(host: string, provider: string): Promise<string> {
  const deviceUid = await getOrGenerateDeviceUidForSSOLogin()
  return buildWebUrl(host, `/auth/${encodeURIComponent(provider)}?device_uid=${deviceUid}`)
}
