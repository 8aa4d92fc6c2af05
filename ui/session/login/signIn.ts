// Signing in with e-mail and password, and signing out. Views show `signInState`.
import { reactive, readonly } from 'vue'
import { isDesktop } from '#ui/foundation/desktop.ts'
import type { MessageKey } from '#ui/foundation/internationalisation.ts'
import { logger } from '#ui/foundation/logger.ts'
import { SettingsStorageService } from '#ui/foundation/settingsStorageService.ts'
import { commit, dispatch } from '#ui/foundation/store/store.ts'
import { CvproxyManager } from '#ui/session/cvproxyManager.ts'
import { extractSrvHost, resolveHosts } from '#ui/session/login/hosts.ts'
import { logout } from '#ui/session/logout.ts'
import { AuthErrorType } from '#ui/session/login.wire.ts'

const NONCE_TIMEOUT = 15_000
const REPLY_TIMEOUT = 30_000

export interface Credentials {
  email: string
  password: string
  /** Empty to find the server from the e-mail address. */
  host: string
}

/** A text of ours, or one that the PBX sent. */
export type SignInMessage = { key: MessageKey; host?: string } | { text: string }

interface SignInState {
  /** What the running sign-in does; null while none runs. */
  progress: 'connecting' | 'authenticating' | null
  error: SignInMessage | null
}

const state = reactive<SignInState>({ progress: null, error: null })
export const signInState = readonly(state)

class SignInError extends Error {
  readonly reason: SignInMessage

  constructor(reason: SignInMessage) {
    super(JSON.stringify(reason))
    this.reason = reason
  }
}

/** The sign-in that runs; aborting it makes it fail with the reason given. */
let attempt: AbortController | null = null

CvproxyManager.emitter.on('auth-err', (code, message) => {
  attempt?.abort(new SignInError(refusal(code, message)))
})
CvproxyManager.emitter.on('link-lost', () => {
  const reason: SignInMessage = { key: 'common.disconnected' }
  if (attempt) attempt.abort(new SignInError(reason))
  else state.error = reason
})

function refusal(code: number, message: string): SignInMessage {
  if (code === AuthErrorType.WRONG_EMAIL_OR_PASS) return { key: 'login.wrong-email-or-password' }
  return message ? { text: message } : { key: 'login.refused' }
}

/** Runs one sign-in to its end; what went wrong is then in `signInState`. */
export async function signIn({ email, password, host }: Credentials): Promise<void> {
  cancelSignIn()
  if (!email || !password) {
    state.error = { key: 'login.email-password-field-cannot-be-empty' }
    return
  }
  const current = (attempt = new AbortController())
  try {
    await dispatch('socket/storeUserEmail', email)
    await dispatch('socket/storeUserPassword', password)
    if (isDesktop) await dispatch('socket/storeCustomHost', host)
    if (host) SettingsStorageService.setCustomHost(host)
    state.progress = 'connecting'
    await connect(host, email, current.signal)
    state.progress = 'authenticating'
    await authenticate(current.signal)
  } catch (error) {
    // A cancelled sign-in has nothing more to say.
    if (attempt !== current) return
    logger.cvproxy.warn('[LOGIN] Sign-in failed', { error: String(error) })
    CvproxyManager.disconnect()
    state.error = error instanceof SignInError ? error.reason : { key: 'login.no-usable-answer' }
  }
  attempt = null
  state.progress = null
}

export function cancelSignIn(): void {
  state.error = null
  if (!attempt) return
  attempt.abort()
  attempt = null
  state.progress = null
  CvproxyManager.disconnect()
}

export async function signOut(): Promise<void> {
  logout()
  // The session ends when all that the sign-out does is done.
  await Promise.resolve()
}

async function connect(host: string, email: string, ending: AbortSignal): Promise<void> {
  commit('socket/SET_SRV_FAILED', false)
  const candidates = resolveHosts(host, email)
  for (const candidate of candidates) {
    commit('socket/SET_SERVER_IP', candidate.host)
    try {
      await CvproxyManager.connectTo(candidate.url)
      ending.throwIfAborted()
      CvproxyManager.setSocketEventHandlers()
      return
    } catch (error) {
      ending.throwIfAborted()
      logger.cvproxy.warn('[CONN] No connection', { host: candidate.host, error: String(error) })
    }
  }
  const tried = candidates.at(-1)?.host
  if (!tried) throw new SignInError({ key: 'login.email-has-no-domain' })
  if (!host && isDesktop) {
    commit('socket/SET_SERVER_IP', '')
    commit('socket/SET_SRV_FAILED', true)
    commit('socket/SET_SRV_EXTRACTED_HOST', extractSrvHost(email))
  }
  throw new SignInError({ key: 'login.unable-to-connect-to-the-server', host: tried })
}

async function authenticate(ending: AbortSignal): Promise<void> {
  const within = (ms: number) => AbortSignal.any([ending, AbortSignal.timeout(ms)])
  const nonce = CvproxyManager.emitter.next('LOGIN_STATE.NONCE_FETCHED', within(NONCE_TIMEOUT))
  CvproxyManager.getNonceFromCvp()
  await nonce
  const answer = async () => {
    const [[reply]] = await Promise.all([
      CvproxyManager.emitter.next('LOGIN_STATE.AUTH_SUCCESS', within(REPLY_TIMEOUT)),
      CvproxyManager.sendAuthRequest(),
    ])
    return reply
  }
  let reply = await answer()
  // The first answer may only say which edition to ask for.
  if (reply.editionsOnly && reply.autoSelectedEdition) reply = await answer()
  if (reply.editionsOnly || reply.tfa_required)
    throw new SignInError({ key: 'login.second-factor-not-available' })
}
