// One softphone's WebSocket: who has proven to be on it, and the calls that run over it.
import { randomUUID } from 'node:crypto'
import { asksAsProxy } from '#sandbox/accent/sip.ts'
import type { Person } from '#sandbox/company/company.ts'
import type { Line } from '#sandbox/server/line.ts'
import { challenge, isAuthorised, nonceIn } from './digest.ts'
import {
  CONTACT,
  formatRequest,
  formatResponse,
  headOf,
  HOST,
  userIn,
  type Content,
  type SipMessage,
  type Status,
} from './message.ts'
import type { Softphone } from './softphone.ts'

export class SipConnection {
  readonly line: Line
  /** The open challenges. Each is good for one proof. */
  readonly #nonces = new Set<string>()
  /** The calls of this connection, by their Call-IDs. */
  readonly calls = new Map<string, Softphone>()
  person: Person | undefined
  /** The address at which calls reach the phone, while it is registered. */
  binding: { contact: string; deviceId: string } | undefined
  readonly tag = randomUUID()

  constructor(line: Line) {
    this.line = line
  }

  /** Sends a request. Faults pick it by its method, such as "INVITE". */
  request(method: string, uri: string, content: Content): void {
    this.line.send(formatRequest(method, uri, content), method)
  }

  /** Sends a request that belongs to no call. */
  ask(method: string, uri: string): void {
    const local = `<sip:pbx@${HOST}>;tag=${this.tag}`
    const head = headOf({ callId: randomUUID(), local, remote: `<${uri}>` }, randomUUID(), `1 ${method}`)
    this.request(method, uri, { headers: [...head, CONTACT, ['Event', 'message-summary']] })
  }

  /** Sends a response. Faults pick it by status and method, such as "200 INVITE". */
  respond(request: SipMessage, status: Status, content?: Content): void {
    this.line.send(formatResponse(request, status, this.tag, content), `${status} ${request.method}`)
  }
  /**
   * Gives the extension whose phone has sent the request. Without a valid proof it refuses; the phone then may send
   * one.
   */
  authenticate(request: SipMessage, secretOf: (user: string) => string | undefined): string | undefined {
    const user = userIn(request.header('From'))
    const secret = secretOf(user)
    const isProxy = asksAsProxy(request.method)
    const proof = request.header(isProxy ? 'Proxy-Authorization' : 'Authorization')
    // A phone renews its registration with the proof that it has sent before.
    if (!this.#nonces.delete(nonceIn(proof))) this.#challenge(request, isProxy)
    else if (secret !== undefined && isAuthorised(request.method, proof, user, secret)) return user
    else this.respond(request, 403)
    return undefined
  }

  #challenge(request: SipMessage, isProxy: boolean): void {
    const nonce = randomUUID()
    this.#nonces.add(nonce)
    if (isProxy) this.respond(request, 407, { headers: [['Proxy-Authenticate', challenge(nonce)]] })
    else this.respond(request, 401, { headers: [['WWW-Authenticate', challenge(nonce)]] })
  }
}
