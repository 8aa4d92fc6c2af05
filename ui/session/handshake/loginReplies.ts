// The proxy's answers to the steps of a login, up to where the user is signed in or has something to choose or type.
import { hasTexts, parseRecord } from '#ui/foundation/checks.ts'
import { hasForm, type Form } from '#ui/foundation/forms.ts'
import { phrase } from '#ui/foundation/texts/phrases.ts'
import { logger } from '#ui/foundation/logger.ts'
import { currentRoute, openRoute } from '#ui/state/routes/navigation.ts'
import { RouteNames } from '#ui/state/routes/routeNames.ts'
import { commit, dispatch, store } from '#ui/state/store.ts'
import { isValidHex } from '#ui/foundation/signIn/authCrypto.ts'
import { endSession } from '#ui/session/end/sessionEnd.ts'
import { engine } from '#ui/state/engines/engines.ts'
import { currentLink, disconnect } from '#ui/session/link/link.ts'
import { AuthErrorType, LoginField, type LoginReplyRecord } from '#ui/session/login.wire.ts'
import { isContactCentreEdition } from '#ui/session/records/edition.ts'
import { emitter } from '#ui/state/session/proxyEvents.ts'
import { session } from '#ui/state/session/session.ts'
import { setInitVectorAndSecretKey } from '#ui/session/handshake/encryptedLogin.ts'
import { applyAuthResponse } from '#ui/session/handshake/signInCompletion.ts'
import { SocketState } from '#ui/state/session/socket.ts'

type Reply = Record<string, unknown>

/**
 * Once this is true, no answer to a login counts: one that comes twice or late must neither start the session again nor
 * end it.
 */
const isSignedIn = () => store.state.socket.socketState === SocketState.AUTHORIZED

const currentStep = () => engine('login').getSnapshot().value

/** What the proxy tells about the user. */
const loginReply: Form = {
  maybeTexts: [
    'varnok_sessionID',
    'extension',
    'secret',
    'chat_user_id',
    'email',
    'token',
    'api_token',
    'omni_token',
    'auth_token',
    'tenant_code',
    'license',
    'version',
    'api_version',
    'cvproxy_commit',
    'agent_pin',
    'display_message_text',
  ],
  numbers: ['display_message_code'],
  flags: ['corvane_branding_enabled', 'tfa_required'],
}

export async function takeNonce({ [LoginField.NONCE]: nonce }: Reply): Promise<void> {
  if (isSignedIn()) return
  if (!isValidHex(nonce)) {
    failLogin()
    return
  }
  const link = currentLink()
  await setInitVectorAndSecretKey(nonce)
  if (link === currentLink()) emitter.emit('LOGIN_STATE.NONCE_FETCHED', nonce)
}

/** Takes the reply to any login request. */
export async function takeLoginReply(reply: Reply): Promise<void> {
  if (isSignedIn()) return
  if (reply.error_code === undefined) {
    await handleAuthResponse(reply)
    return
  }
  const code = Number(reply.error_code)
  const message = typeof reply.error_message === 'string' ? reply.error_message : ''
  // On a remembered device, the code of the second factor goes out with a login, so its refusal comes as a reply to
  // that.
  if (currentStep() === 'verifying2FA') emitter.emit('verification-error', code)
  else emitter.emit(reply.action === 'sso_auth' ? 'sso-auth-err' : 'auth-err', code, message)
}

/** Takes the reply to the check of a second factor. */
export async function takeOtpReply(reply: Reply): Promise<void> {
  if (reply.error_code !== undefined) {
    emitter.emit('verification-error', Number(reply.error_code))
    return
  }
  const kept = store.state.authResponse
  if (!kept || isSignedIn()) return
  const link = currentLink()
  const sealed = await unseal(reply)
  if (link !== currentLink() || isSignedIn()) return
  hasForm(reply, loginReply)
  // Some proxies tell who the user is only after the second factor.
  const record = { ...kept, ...reply, ...sealed }
  if (!isComplete(record)) {
    failLogin()
    return
  }
  emitter.emit('LOGIN_STATE.2FA_VERIFIED')
  await applyAuthResponse(record)
}

/** What a reply says in its cipher text, if it has one that can be read. */
async function unseal({ webauth }: Reply): Promise<Partial<LoginReplyRecord> | undefined> {
  const text = isValidHex(webauth) ? await session.authCryptoService?.decrypt(webauth) : null
  const record = parseRecord(text ?? '')
  return hasForm(record, loginReply) ? record : undefined
}

async function handleAuthResponse(reply: Reply): Promise<void> {
  logger.cvproxy.info('[CONN] AUTH_SUCCESS')
  emitter.emit('clear-auth-err')
  hasForm(reply, { maybeTexts: ['editions'] })
  if (typeof reply.editions === 'string') {
    handleEditionsOnlyAuthResponse(reply.editions)
    return
  }
  const link = currentLink()
  const record = await unseal(reply)
  // The user may have cancelled while the answer was being deciphered.
  if (link !== currentLink() || isSignedIn()) return
  if (record?.tfa_required) {
    emitter.emit('LOGIN_STATE.AUTH_SUCCESS', { ...record, editionsOnly: false })
    commit('socket/SET_SOCKET_STATE', SocketState.CONNECTED)
    void dispatch('setAuthResponse', record)
  } else if (record && isComplete(record)) {
    emitter.emit('LOGIN_STATE.AUTH_SUCCESS', { ...record, editionsOnly: false })
    await applyAuthResponse(record)
  } else failLogin()
}

/** The proxy tells which editions the user may choose from, as numbers with commas between them. */
function handleEditionsOnlyAuthResponse(editions: string): void {
  if (!editions) {
    // Whoever waits for the login hears by this event that it has failed.
    emitter.emit('auth-err', AuthErrorType.EDITION_NOT_ALLOWED, '')
    disconnect()
    return
  }
  void dispatch('setAllowedEditions', editions)
  const allowed = store.getters.allowedEditions
  const { userAccount, editionsOnlyAuth: isChanging } = engine('login').getSnapshot().context
  const first = Number(editions.split(',')[0])
  const only = allowed.length === 1 ? allowed[0] : undefined

  if (isChanging && only && first === userAccount?.edition) {
    const message = phrase('login.you-dont-have-access-to-other-editions')
    emitter.emit('auth-err', AuthErrorType.NO_ACCESS_TO_OTHER_EDITIONS, message)
    return
  }
  commit('socket/SET_SOCKET_STATE', SocketState.CONNECTED)
  // Agents type their number in the view for choosing an edition, so they see it even if they have only one.
  const isChosen = only !== undefined && !isContactCentreEdition(only)
  const chosen = isChosen ? { autoSelectedEdition: first } : {}
  emitter.emit('LOGIN_STATE.AUTH_SUCCESS', { editions, editionsOnly: true, ...chosen })
  // The query holds the address to open after the sign-in.
  void openRoute({ name: RouteNames.LOGIN_CHOOSE_EDITION, query: currentRoute()?.query ?? {} })
}

/** A login must never just hang: whoever waits for it hears that it has failed. */
export function failLogin(): void {
  logger.cvproxy.error('[CONN] The login reply is not readable')
  const message = phrase('login.no-usable-answer')
  emitter.emit('auth-err', AuthErrorType.UNREADABLE_REPLY, message)
  const step = currentStep()
  // Only at these steps does the sign-in react to that event. At any other, such as a second factor, it begins anew,
  // since without the link nothing that the user types there gets an answer.
  if (step === 'waitingForNonce' || step === 'authenticating') disconnect()
  else endSession(message)
}

function isComplete(record: Partial<LoginReplyRecord>): record is LoginReplyRecord {
  return hasTexts(record, 'varnok_sessionID', 'extension', 'secret', 'chat_user_id', 'email')
}
