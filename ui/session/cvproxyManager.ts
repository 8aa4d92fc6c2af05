// The page's one session with the PBX's client proxy: the socket, the frames on it, and who gets which.
import { hasTexts, parseRecord } from '#ui/foundation/checks.ts'
import { Emitter } from '#ui/foundation/emitter.ts'
import { logger } from '#ui/foundation/logger.ts'
import { commit, dispatch, store } from '#ui/foundation/store/store.ts'
import { AuthCryptoService, deriveSecretKey, isValidHex, unfoldNonce } from '#ui/session/authCrypto.ts'
import type { CombinedRequest, LogoffRequest, ProxyRequest } from '#ui/session/cvproxy.wire.ts'
import type { ExtensionRecord } from '#ui/session/directory.wire.ts'
import {
  AuthErrorType,
  type LoginReplyRecord,
  type LoginRequest,
  type NonceRequest,
} from '#ui/session/login.wire.ts'
import { isLoginReplyRecord, loginRecord } from '#ui/session/loginRecords.ts'
import { SocketState } from '#ui/session/socket.ts'

interface CvproxyEvents {
  'LOGIN_STATE.NONCE_FETCHED': [nonce: string]
  'LOGIN_STATE.AUTH_SUCCESS': [reply: LoginReplyRecord]
  /** The proxy refused the login. The message is the PBX's own and may be empty. */
  'auth-err': [code: number, message: string]
  /** The session ended though nobody here asked for it. */
  'link-lost': []
}

type Frame = Record<string, unknown>

class CvproxySession {
  readonly emitter = new Emitter<CvproxyEvents>()

  currentUserExt = ''
  currentUserSecret = ''
  currentUserId = ''

  /** Events of any other socket are late ones of a link that was given up. */
  #socket: WebSocket | null = null
  #authCryptoService: AuthCryptoService | null = null

  /** Who takes the reply to which action. */
  readonly #receivers = new Map<string, (reply: Frame) => void | Promise<void>>([
    ['get_nonce', (reply) => this.#setInitVectorAndSecretKey(reply.nonce)],
    ['auth', (reply) => this.#handleLoginReply(reply)],
    ['extensions', (reply) => this.#takeExtensions(reply)],
  ])

  /** Resolves when the socket is open; `setSocketEventHandlers` then makes it the session's link. */
  async connectTo(url: string, timeoutMs = 10_000): Promise<void> {
    this.#socket?.close()
    logger.cvproxy.info('[CONN] CONNECTING', { url })
    const socket = new WebSocket(url)
    this.#socket = socket
    commit('socket/SET_SOCKET_STATE', SocketState.CONNECTING)
    await new Promise<void>((resolve, reject) => {
      const timer = setTimeout(() => {
        reject(new Error('Connection timeout'))
        socket.close()
      }, timeoutMs)
      const settle = (outcome: () => void) => () => {
        clearTimeout(timer)
        outcome()
      }
      socket.addEventListener('open', settle(resolve), { once: true })
      socket.addEventListener(
        'error',
        settle(() => reject(new Error('Connection error'))),
        { once: true },
      )
    })
  }

  /** Called right after `connectTo` has resolved. */
  setSocketEventHandlers(): void {
    const socket = this.#socket
    if (!socket) return
    commit('socket/SET_SOCKET_STATE', SocketState.CONNECTED)
    logger.cvproxy.info('[CONN] CONNECTED', { host: store.state.socket.serverIp })

    socket.addEventListener('message', ({ data }) => {
      if (socket !== this.#socket || typeof data !== 'string') return
      this.handleResponse(data).catch((error: unknown) => {
        logger.cvproxy.error('A frame could not be handled', { error: String(error) })
      })
    })
    socket.addEventListener('close', ({ code, reason, wasClean }) => {
      if (socket !== this.#socket) return
      logger.cvproxy.warn('[CONN] DISCONNECTED', { code, reason: reason || '(none)', wasClean })
      this.#loseLink()
    })
  }

  /** Closes the link. Nothing that still arrives on it counts. */
  disconnect(): void {
    this.#socket?.close()
    this.#socket = null
    commit('socket/SET_SOCKET_STATE', SocketState.DISCONNECTED)
  }

  /** There is no queue: without an open link the request is dropped. */
  send(message: ProxyRequest): void {
    if (this.#socket?.readyState !== WebSocket.OPEN) {
      const readyState = this.#socket?.readyState
      logger.cvproxy.warn('Socket is not ready to send messages', { action: message.action, readyState })
      return
    }
    this.#socket.send(`${JSON.stringify(message)}\n`)
  }

  async handleResponse(text: string): Promise<void> {
    const frame = parseRecord(text)
    if (!frame) throw new Error('Not a JSON object')
    if (typeof frame.action === 'string') await this.#receivers.get(frame.action)?.(frame)
  }

  getNonceFromCvp(): void {
    this.send({ action: 'get_nonce' } satisfies NonceRequest)
    commit('socket/SET_SOCKET_STATE', SocketState.AUTHORIZING)
  }

  /** Signs in with what the `socket` module holds, on the nonce that was fetched last. */
  async sendAuthRequest(): Promise<void> {
    const socket = this.#socket
    if (!this.#authCryptoService) throw new Error('No nonce yet')
    const email = store.getters['socket/getDecodedUserEmail']
    const password = store.getters['socket/getDecodedUserPassword']
    const webauth = await this.#authCryptoService.encrypt(loginRecord({ email, password }))
    const request: LoginRequest = { action: 'auth', email, webauth }
    if (socket === this.#socket) this.send(request)
  }

  logoff(): void {
    this.send({ action: 'logoff' } satisfies LogoffRequest)
  }

  /** Ends the session here, whoever ended it there. */
  handleLogout(): void {
    this.disconnect()
    this.#authCryptoService = null
    this.currentUserExt = ''
    this.currentUserSecret = ''
    this.currentUserId = ''
    void dispatch('socket/logout')
    void dispatch('clearState')
  }

  #loseLink(): void {
    this.handleLogout()
    this.emitter.emit('link-lost')
  }

  async #setInitVectorAndSecretKey(nonce: unknown): Promise<void> {
    if (!isValidHex(nonce)) {
      this.#loseLink()
      return
    }
    const socket = this.#socket
    const { randomKey, initVector } = unfoldNonce(nonce)
    const secretKey = await deriveSecretKey(store.getters['socket/getDecodedUserEmail'], randomKey)
    if (socket !== this.#socket) return
    this.#authCryptoService = new AuthCryptoService(initVector, secretKey, (error) =>
      logger.sip.error('Decryption failed', { error: String(error) }),
    )
    this.emitter.emit('LOGIN_STATE.NONCE_FETCHED', nonce)
  }

  async #handleLoginReply(reply: Frame): Promise<void> {
    if (typeof reply.error_code === 'number') {
      const message = typeof reply.error_message === 'string' ? reply.error_message : ''
      this.emitter.emit('auth-err', reply.error_code, message)
      return
    }
    if (typeof reply.editions === 'string') {
      this.emitter.emit('auth-err', AuthErrorType.EDITION_NOT_ALLOWED, '')
      return
    }
    const socket = this.#socket
    const text = isValidHex(reply.webauth) ? await this.#authCryptoService?.decrypt(reply.webauth) : null
    // The user may have cancelled while the answer was being deciphered.
    if (socket !== this.#socket) return
    const record = text ? parseRecord(text) : undefined
    if (!isLoginReplyRecord(record)) {
      logger.cvproxy.error('The login reply is not readable')
      this.#loseLink()
      return
    }
    this.emitter.emit('LOGIN_STATE.AUTH_SUCCESS', record)
    if (!record.tfa_required) this.#applyAuthResponse(record)
  }

  #applyAuthResponse(reply: LoginReplyRecord): void {
    logger.cvproxy.info('[CONN] AUTH_SUCCESS')
    this.currentUserExt = reply.extension
    this.currentUserSecret = reply.secret
    this.currentUserId = reply.chat_user_id
    void dispatch('socket/storeUserToken', reply.token)
    void dispatch('socket/storeApiToken', reply.api_token)
    void dispatch('socket/setTenantCode', reply.tenant_code ?? '')
    commit('socket/SET_SOCKET_STATE', SocketState.AUTHORIZED)
    const request: CombinedRequest = {
      action: 'init',
      actionid: 'varnok_web_init',
      actions: [{ action: 'extensions' }],
    }
    this.send(request)
  }

  #takeExtensions({ actionid, extensions }: Frame): void {
    if (!Array.isArray(extensions)) return
    const isExtension = (entry: unknown): entry is ExtensionRecord =>
      hasTexts(entry, 'user_id', 'name', 'extension')
    const list = { extensions: extensions.filter(isExtension), archived: [] }
    void dispatch('loadExtensions', typeof actionid === 'string' ? { ...list, actionid } : list)
  }
}

export const CvproxyManager = new CvproxySession()
