// A client of the proxy for tests: speaks over real TLS and WebSocket, and waits for the frames it is asked for.
import { once } from 'node:events'
import { WebSocket } from 'ws'
import { AuthCryptoService, deriveSecretKey, unfoldNonce } from '#ui/foundation/signIn/authCrypto.ts'
import { CVPROXY_PATH, type ProxyRequest } from '#ui/session/cvproxy.wire.ts'
import type { LoginIdentity, LoginRecord, LoginReplyRecord } from '#ui/session/login.wire.ts'
import { parseExactly, stringifyExactly } from './server/exactJson.ts'
import type { Sandbox } from './types.ts'

export type Frame = Record<string, unknown>

export class TestClient {
  readonly socket: WebSocket
  /** Frames that have come and that nobody has asked for yet. */
  readonly texts: string[] = []
  #wake: () => void = () => undefined

  /**
   * Resolves when the connection is open.
   * @param path of another server that speaks in the same way
   */
  static async connect({ domain, port, certificate }: Sandbox, path = CVPROXY_PATH): Promise<TestClient> {
    const client = new TestClient(
      new WebSocket(`wss://127.0.0.1:${port}${path}`, {
        ca: certificate,
        // Like the desktop program, which finds the port by itself.
        headers: { host: `pbx.${domain}` },
        handshakeTimeout: 2000,
      }),
    )
    await once(client.socket, 'open')
    return client
  }

  /** Connects and signs in. */
  static async signIn(sandbox: Sandbox, email: string): Promise<TestClient> {
    const client = await TestClient.connect(sandbox)
    const password = sandbox.accounts.find((account) => account.email === email)?.password ?? ''
    const { reply } = await client.login({ email }, { email, password })
    if (!reply) throw new Error(`${email} could not sign in`)
    return client
  }

  private constructor(socket: WebSocket) {
    this.socket = socket
    socket.on('message', (data: Buffer) => {
      this.texts.push(data.toString())
      this.#wake()
    })
  }

  send(request: ProxyRequest & Frame): void {
    this.socket.send(`${stringifyExactly(request)}\n`)
  }

  /** Sends a request and gives its reply: the next frame of its action. */
  ask(request: ProxyRequest & Frame): Promise<Frame> {
    this.send(request)
    return this.next(request.action)
  }

  /** The next frame of an action or event; frames of other kinds stay for later. */
  async next(kind: string): Promise<Frame> {
    for (;;) {
      const index = this.texts.findIndex((text) => {
        const frame = JSON.parse(text) as Frame
        return (frame.event ?? frame.action) === kind
      })
      const [text] = index < 0 ? [] : this.texts.splice(index, 1)
      if (text !== undefined) return parseExactly(text) as Frame
      await new Promise<void>((resolve) => (this.#wake = resolve))
    }
  }

  /** Runs the encrypted login; gives the frame that answered and, after a success, the record inside it. */
  async login(
    identity: LoginIdentity,
    record: Partial<LoginRecord>,
  ): Promise<{ frame: Frame; reply?: LoginReplyRecord }> {
    const { nonce } = await this.ask({ action: 'get_nonce' })
    const { randomKey, initVector } = unfoldNonce(String(nonce))
    const key = await deriveSecretKey(Object.values(identity)[0] ?? '', randomKey)
    const cipher = new AuthCryptoService(initVector, key)
    const webauth = await cipher.encrypt({ app_type: 'varnok_electron', edition: 1, ...record })
    const frame = await this.ask({ action: 'auth', ...identity, webauth })
    const text = typeof frame.webauth === 'string' ? await cipher.decrypt(frame.webauth) : null
    return text === null ? { frame } : { frame, reply: JSON.parse(text) as LoginReplyRecord }
  }
}
