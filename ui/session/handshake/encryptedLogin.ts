// The encrypted login: the proxy's nonce and the user's identity give a key that exists for this one login, and what
// the login says travels sealed with it.
import { logger } from '#ui/foundation/logger.ts'
import { commit, store } from '#ui/state/store.ts'
import { AuthCryptoService, deriveSecretKey, unfoldNonce } from '#ui/foundation/signIn/authCrypto.ts'
import { engine } from '#ui/state/engines/engines.ts'
import { currentLink, send } from '#ui/session/link/link.ts'
import {
  LoginField,
  OtpField,
  VERIFY_OTP,
  type LoginAction,
  type LoginIdentity,
  type LoginRecord,
  type LoginRequest,
  type NonceRequest,
  type VerifyOtpRequest,
} from '#ui/session/login.wire.ts'
import {
  encryptAuthToken,
  getDeviceInfo,
  getOrGenerateDeviceUidForSSOLogin,
  getOrGenerateDeviceUidForTFA,
  getSecondsSinceEpoch,
} from '#ui/session/identity/deviceIdentity.ts'
import { TokenStorageService } from '#ui/session/identity/tokenStorageService.ts'
import { session } from '#ui/state/session/session.ts'
import { editionFields } from '#ui/session/handshake/editionFields.ts'
import { webauth } from '#ui/session/handshake/webauth.ts'
import { SocketState } from '#ui/state/session/socket.ts'

/** What the client can do at a login, as the numbers of bits. */
const supportedFeatures = { TWO_FACTOR_AUTH: 0 }

function generateSupportedFeaturesBitmap(): number {
  return Object.values(supportedFeatures).reduce((bitmap, bit) => bitmap | (1 << bit), 0)
}

export function getNonceFromCvp(): void {
  send({ action: 'get_nonce' } satisfies NonceRequest)
  commit('socket/SET_SOCKET_STATE', SocketState.AUTHORIZING)
}

/**
 * Makes the cipher for the login that begins with this nonce. Its key comes from the nonce and from the identity of
 * whoever signs in.
 */
export async function setInitVectorAndSecretKey(nonce: string): Promise<void> {
  const link = currentLink()
  const { randomKey, initVector } = unfoldNonce(nonce)
  const ssoToken = TokenStorageService.getSSOToken()
  const proof = ssoToken ? await encryptAuthToken(ssoToken) : null
  const { email, password, token } = credentials()
  const identity = proof?.token ?? (email && password ? email : token)
  // Nobody signs in without an identity, so the cipher stays without a key.
  const secretKey = identity ? await deriveSecretKey(identity, randomKey) : ''
  // The next login may have begun meanwhile.
  if (link !== currentLink()) return
  session.ssoProof = proof
  session.authCryptoService = new AuthCryptoService(initVector, secretKey, (error) =>
    logger.sip.error('Decryption failed', { error: String(error) }),
  )
}

/** Signs in with the single-sign-on token, else with e-mail and password, else with the token of an earlier login. */
export async function sendAuthRequest(otpCode = '', editionsOnlyRequest = false, host = ''): Promise<void> {
  const { email, password, token } = credentials()
  if (session.ssoProof) await sendAuthRequestWithSSOToken(editionsOnlyRequest, host)
  else if (email && password) await sendAuthRequestWithEmailAndPassword(otpCode, editionsOnlyRequest)
  else if (token) await sendAuthRequestWithToken(otpCode)
}

export async function sendAuthRequestWithEmailAndPassword(
  otpCode: string,
  editionsOnlyRequest: boolean,
): Promise<void> {
  const { email, password } = credentials()
  const remembered = await rememberedDevice()
  await sendLogin(
    remembered ? 'tfa_auth' : 'auth',
    { [LoginField.EMAIL]: email },
    {
      ...common(),
      email,
      password,
      ...remembered,
      ...(otpCode && { otp_code: otpCode }),
      device_uid: await getOrGenerateDeviceUidForTFA(),
      utc_timestamp: getSecondsSinceEpoch(),
    },
    editionsOnlyRequest,
  )
}

/** The first login with an account that has a password from its administrator. */
export async function sendAuthRequestWithNewPassword(
  newPassword: string,
  editionsOnlyRequest: boolean,
): Promise<void> {
  const { email, password } = credentials()
  await sendLogin(
    'auth',
    { [LoginField.EMAIL]: email },
    {
      ...common(),
      email,
      password,
      new_password: newPassword,
      skip_init: engine('login').getSnapshot().context.editionsOnlyAuth,
      device_uid: await getOrGenerateDeviceUidForTFA(),
    },
    editionsOnlyRequest,
  )
}

export async function sendAuthRequestWithToken(otpCode: string): Promise<void> {
  const { token } = credentials()
  const remembered = await rememberedDevice()
  const { deviceUid, deviceName } = getDeviceInfo()
  await sendLogin(
    remembered ? 'tfa_auth' : 'auth',
    { [LoginField.TOKEN]: token },
    {
      ...common(),
      token,
      ...remembered,
      ...(remembered && otpCode && { otp_code: otpCode }),
      device_uid: deviceUid,
      device_name: deviceName,
      utc_timestamp: getSecondsSinceEpoch(),
    },
    false,
  )
}

export async function sendAuthRequestWithSSOToken(editionsOnlyRequest: boolean, host: string): Promise<void> {
  const { ssoProof } = session
  if (!ssoProof) throw new Error('No single-sign-on token')
  const { token: sso_token, timestamp } = ssoProof
  await sendLogin(
    'sso_auth',
    { [LoginField.SSO_TOKEN]: sso_token },
    {
      ...common(),
      sso_token,
      timestamp,
      device_uid: await getOrGenerateDeviceUidForSSOLogin(host),
      utc_timestamp: getSecondsSinceEpoch(),
    },
    editionsOnlyRequest,
  )
}

/** Asks the proxy to check the code of a second factor. */
export function verifyOTP(otp: string, remember: boolean): void {
  const request: VerifyOtpRequest = {
    action: VERIFY_OTP,
    [OtpField.CODE]: otp,
    [OtpField.IS_REMEMBERED]: remember,
  }
  send(request)
}

function credentials(): { email: string; password: string; token: string } {
  return {
    email: store.getters['socket/getDecodedUserEmail'],
    password: store.getters['socket/getDecodedUserPassword'],
    token: store.getters['socket/getDecodedUserToken'],
  }
}

function common() {
  return {
    ...webauth,
    device_name: webauth.browser_info,
    supported_features: generateSupportedFeaturesBitmap(),
  }
}

/** Proves that the second factor remembers this device; null when it doesn't. */
async function rememberedDevice(): Promise<{ tfa_token: string; timestamp: number } | null> {
  const authToken = TokenStorageService.getAuthToken()
  if (!authToken) return null
  const { token, timestamp } = await encryptAuthToken(authToken)
  return { tfa_token: token, timestamp }
}

async function sendLogin(
  action: LoginAction,
  identity: LoginIdentity,
  record: LoginRecord,
  editionsOnly: boolean,
): Promise<void> {
  const login = { ...record, ...(editionsOnly && { editions_only: 1 as const }), ...editionFields() }
  const request: LoginRequest = { action, ...identity, [LoginField.SEALED]: await seal(login) }
  send(request)
}

async function seal(record: object): Promise<string> {
  if (!session.authCryptoService) throw new Error('No nonce yet')
  return session.authCryptoService.encrypt(record)
}
