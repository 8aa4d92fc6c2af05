// An agent at the contact-centre service for tests: signs in to the client proxy, and speaks over the service's own socket.
import { createHash } from 'node:crypto'
import { once } from 'node:events'
import type { IncomingMessage } from 'node:http'
import { request } from 'node:https'
import { WebSocket } from 'ws'
import {
  OMNI_HTTP_PATH,
  OMNI_SOCKET_PATH,
  omniHttpRoutes,
  type OmniActions,
  type OmniEvents,
  type OmniHttpActions,
  type OmniReply,
} from '#ui/contactCentre/omni.wire.ts'
import { domain } from '#sandbox/company/company.ts'
import { people } from '#sandbox/company/people.ts'
import { TestClient } from '#sandbox/testClient.ts'
import type { Sandbox } from '#sandbox/types.ts'

type Frame = { event: string } & Partial<Omit<OmniReply, 'event'>>

export class TestAgent {
  readonly id: string
  readonly #sandbox: Sandbox
  readonly token: string
  /** The link to the client proxy, over which the agent logs in on a phone. */
  readonly proxy: TestClient
  readonly #socket: WebSocket
  readonly #frames: Frame[] = []
  #wake: () => void = () => undefined
  #lastId = 0

  /** Signs an agent in, also to the contact-centre service unless `isLoggedIn` is false. */
  static async signIn(
    sandbox: Sandbox,
    mailbox: string,
    { edition = 2, isLoggedIn = true } = {},
  ): Promise<TestAgent & { login: OmniActions['login'][1] }> {
    const proxy = await TestClient.connect(sandbox)
    const { number = '', pin = '' } =
      people.find((person) => person.mailbox === mailbox)?.account?.agent ?? {}
    const email = `${mailbox}@${domain}`
    const { reply } = await proxy.login(
      { email },
      {
        email,
        password: sandbox.accounts[0]?.password ?? '',
        edition,
        agent_number: number,
        agent_pin_hash: createHash('sha256').update(pin).digest('hex'),
      },
    )
    const token = reply?.omni_token ?? ''
    const { port, certificate: ca } = sandbox
    const address = `wss://127.0.0.1:${port}${OMNI_SOCKET_PATH}?agent_token=${token}`
    const agent = new TestAgent(sandbox, `Agent/${number}`, token, proxy, new WebSocket(address, { ca }))
    await once(agent.#socket, 'open')
    const login = isLoggedIn ? await agent.ask('login', { token, app: 'agent', domain }) : undefined
    return Object.assign(agent, { login: login as OmniActions['login'][1] })
  }

  private constructor(sandbox: Sandbox, id: string, token: string, proxy: TestClient, socket: WebSocket) {
    this.#sandbox = sandbox
    this.id = id
    this.token = token
    this.proxy = proxy
    this.#socket = socket
    socket.on('message', (data: Buffer) => {
      this.#frames.push(JSON.parse(data.toString()) as Frame)
      this.#wake()
    })
  }

  /** Sends a request and gives its reply. A refusal rejects with its code. */
  async ask<Action extends keyof OmniActions>(
    action: Action,
    payload: OmniActions[Action][0],
  ): Promise<OmniActions[Action][1]> {
    const action_id = String(++this.#lastId)
    this.#socket.send(JSON.stringify({ action, action_id, payload }))
    const reply = await this.#take((frame) => frame.action_id === action_id)
    if (reply.success !== 1) throw new Error(`refused: ${reply.err_code}`)
    return reply.payload as OmniActions[Action][1]
  }

  /** Asks over HTTPS, and gives the status and the answer's bytes. */
  async fetch(
    action: keyof OmniHttpActions,
    body?: string | Uint8Array,
    query = '',
  ): Promise<{ status: number; bytes: Buffer }> {
    const [method, name = ''] = omniHttpRoutes[action].split(' ')
    const path = `${OMNI_HTTP_PATH}${name}?${query}`
    const { port, certificate: ca } = this.#sandbox
    // Node doesn't give a DELETE its length by itself.
    const length = body && { 'Content-Length': Buffer.byteLength(body) }
    const headers = { Authorization: `Bearer ${this.token}`, ...length }
    const sent = request({ host: '127.0.0.1', port, ca, method, path, headers })
    sent.end(body)
    const [answer] = (await once(sent, 'response')) as [IncomingMessage]
    const chunks = await answer.toArray()
    return { status: answer.statusCode ?? 0, bytes: Buffer.concat(chunks as Buffer[]) }
  }

  /** The next event of that name; others stay for later. */
  async next<Name extends keyof OmniEvents>(event: Name): Promise<OmniEvents[Name]> {
    return (await this.#take((frame) => frame.event === event)).payload as OmniEvents[Name]
  }

  async #take(isMeant: (frame: Frame) => boolean): Promise<Frame> {
    for (;;) {
      const at = this.#frames.findIndex(isMeant)
      const [frame] = at < 0 ? [] : this.#frames.splice(at, 1)
      if (frame) return frame
      await new Promise<void>((resolve) => (this.#wake = resolve))
    }
  }
}
