// One link to the meeting server: its login, and the requests that wait for it. A new link is a new object.
import { Branding } from '#ui/foundation/look/branding.ts'
import { parseRecord, textOrEmpty } from '#ui/foundation/checks.ts'
import { Emitter } from '#ui/foundation/emitter.ts'
import { hasForm } from '#ui/foundation/forms.ts'
import { Globals } from '#ui/foundation/globals.ts'
import { logger } from '#ui/foundation/logger.ts'
import { AuthCryptoService, deriveSecretKey, unfoldNonce } from '#ui/foundation/signIn/authCrypto.ts'
import { buildWsUrl } from '#ui/foundation/signIn/hosts.ts'
import {
  MEETING_SERVER_PATH,
  type MeetingLoginRequest,
  type MeetingRequest,
} from '#ui/meetings/meetings.wire.ts'
import {
  getApiTokenHash,
  getOrGenerateDeviceUidForSSOLogin,
  getSSOApiTokenHash,
} from '#ui/session/identity/deviceIdentity.ts'
import { TokenStorageService } from '#ui/session/identity/tokenStorageService.ts'
import { SocketState } from '#ui/state/session/socket.ts'
import { store } from '#ui/state/store.ts'

/** A record as the server sends it: only its `action` is certain. */
export type MeetingFrame = Record<string, unknown> & { action: string }

interface LinkEvents {
  'socket-state-change': [state: SocketState]
  /** Carries what the server has sent with its refusal. */
  'authorization-error': [payload: unknown]
  pong: []
  /** Any record of the server's but those of the login. */
  message: [frame: MeetingFrame]
  closed: []
}

export class ConnectorWebSocket {
  readonly emitter = new Emitter<LinkEvents>()
  state: SocketState = SocketState.CONNECTING
  readonly #socket: WebSocket
  /** The requests that were made before the login succeeded. */
  #queue: MeetingRequest[] = []

  constructor(host: string) {
    const url = buildWsUrl(host, MEETING_SERVER_PATH)
    logger.meeting.info('[CONN] CONNECTING', { url })
    this.#socket = new WebSocket(url)
    this.#socket.addEventListener('open', () => {
      logger.meeting.info('[CONN] CONNECTED')
      this.#setState(SocketState.CONNECTED)
      this.#say({ action: 'get_nonce' })
      this.#setState(SocketState.AUTHORIZING)
    })
    this.#socket.addEventListener('message', ({ data }) => {
      if (typeof data === 'string' && !this.#isClosed) this.#take(data)
    })
    this.#socket.addEventListener('error', () => logger.meeting.error('[CONN] CONNECTION_ERROR'))
    this.#socket.addEventListener('close', ({ code, reason, wasClean }) => {
      if (this.#isClosed) return
      logger.meeting.warn('[CONN] DISCONNECTED', { code, reason: reason || '(none)', wasClean })
      this.#setState(SocketState.DISCONNECTED)
      this.emitter.emit('closed')
    })
  }

  get #isClosed(): boolean {
    return this.state === SocketState.DISCONNECTED
  }

  /** Sends a request at once, or right after the login. */
  send(request: MeetingRequest): void {
    if (this.state === SocketState.AUTHORIZED) this.#say(request)
    else if (!this.#isClosed) this.#queue.push(request)
  }

  ping(): void {
    if (this.#socket.readyState === WebSocket.OPEN) this.#socket.send('ping\n')
  }

  /** Closes the link. What still comes on it is ignored. */
  close(): void {
    if (!this.#isClosed) this.#setState(SocketState.DISCONNECTED)
    this.#socket.close()
  }

  #setState(state: SocketState): void {
    this.state = state
    this.emitter.emit('socket-state-change', state)
  }

  #say(request: MeetingRequest | MeetingLoginRequest): void {
    this.#socket.send(JSON.stringify(request))
  }

  #take(text: string): void {
    if (text.trim() === 'pong') {
      this.emitter.emit('pong')
      return
    }
    const frame = parseRecord(text)
    const action = textOrEmpty(frame?.action)
    if (!frame || !action) return
    if (action === 'get_nonce') void this.#logIn(textOrEmpty(frame.nonce))
    else if (action === 'auth' || action === 'api_token_auth') this.#takeLogin(frame)
    else this.emitter.emit('message', { ...frame, action })
  }

  async #logIn(nonce: string): Promise<void> {
    try {
      const request = await loginRequest(nonce)
      if (this.state === SocketState.AUTHORIZING) this.#say(request)
    } catch (error) {
      this.#refuse({ message: String(error) })
    }
  }

  #takeLogin(reply: Record<string, unknown>): void {
    if (this.state !== SocketState.AUTHORIZING) return
    if (!hasForm(reply, { flags: ['success'] }) || reply.success !== true) {
      this.#refuse(reply.payload)
      return
    }
    logger.meeting.info('[CONN] AUTH_SUCCESS')
    const waiting = this.#queue
    this.#queue = []
    this.#setState(SocketState.AUTHORIZED)
    for (const request of waiting) this.#say(request)
  }

  /** Notes that the login was refused. The link stays open, and the login isn't tried again. */
  #refuse(payload: unknown): void {
    if (this.#isClosed) return
    logger.meeting.error('[CONN] AUTH_FAILURE', { payload })
    this.#setState(SocketState.CONNECTED)
    this.emitter.emit('authorization-error', payload)
  }
}

/**
 * Makes the login from the first of these that the user has: the PBX's token, the single sign-on's token, or the password.
 */
async function loginRequest(nonce: string): Promise<MeetingLoginRequest> {
  const { randomKey, initVector } = unfoldNonce(nonce)
  const seal = async (identity: string, record: object) =>
    new AuthCryptoService(initVector, await deriveSecretKey(identity, randomKey)).encrypt(record)

  const { getters } = store
  const client_name = `${Branding.APP_NAME} ${Globals.VARNOK_WEB_VERSION}`
  const action = 'api_token_auth'
  if (getters['socket/getDecodedApiToken']) {
    const device_uid = await getOrGenerateDeviceUidForSSOLogin()
    const record = { client_name, api_token: await getApiTokenHash() }
    return { action, webauth: await seal(device_uid, record), device_uid }
  }
  const ssoToken = TokenStorageService.getSSOToken()
  if (ssoToken) {
    const device_uid = await getOrGenerateDeviceUidForSSOLogin()
    const api_token = await getSSOApiTokenHash(ssoToken)
    const record = { action, client_name, client_build_number: '', api_token }
    return { action, api_token, device_uid, webauth: await seal(device_uid, record) }
  }
  const email = getters['socket/getDecodedUserEmail']
  const password = getters['socket/getDecodedUserPassword']
  const record = { action: 'auth', client_name, client_build_number: '', email, password }
  return { action: 'auth', email, webauth: await seal(email, record) }
}
