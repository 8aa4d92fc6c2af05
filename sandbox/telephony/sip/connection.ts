// One softphone's WebSocket: who has proven to be on it, and the calls that run over it.
import { randomUUID } from 'node:crypto'
import type { Person } from '#sandbox/company/company.ts'
import type { Line } from '#sandbox/server/line.ts'
import { challenge, isAuthorised } from './digest.ts'
import {
  formatRequest,
  formatResponse,
  userIn,
  type Content,
  type SipMessage,
  type Status,
} from './message.ts'
import type { Softphone } from './softphone.ts'

export class SipConnection {
  readonly line: Line
  readonly nonce = randomUUID()
  /** By their Call-IDs. */
  readonly calls = new Map<string, Softphone>()
  person: Person | undefined
  /** Where calls reach the phone, while it is registered. */
  binding: { contact: string; deviceId: string } | undefined
  readonly tag = randomUUID()

  constructor(line: Line) {
    this.line = line
  }

  /** Faults pick a request by its method, such as "INVITE". */
  request(method: string, uri: string, content: Content): void {
    this.line.send(formatRequest(method, uri, content), method)
  }

  /** Faults pick a response by status and method, such as "200 INVITE". */
  respond(request: SipMessage, status: Status, content?: Content): void {
    this.line.send(formatResponse(request, status, this.tag, content), `${status} ${request.method}`)
  }
  /** Gives whose phone it is, or answers the request itself: it may come again with a proof. */
  authenticate(request: SipMessage, secretOf: (user: string) => string | undefined): string | undefined {
    const user = userIn(request.header('From'))
    const secret = secretOf(user)
    if (!request.header('Authorization'))
      this.respond(request, 401, { headers: [['WWW-Authenticate', challenge(this.nonce)]] })
    else if (secret !== undefined && isAuthorised(request, this.nonce, user, secret)) return user
    else this.respond(request, 403)
    return undefined
  }
}
