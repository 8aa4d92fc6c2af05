// One connection to the client proxy, signed in or not yet.
import type { ProxyEvent, ProxyReply } from '#ui/session/cvproxy.wire.ts'
import type { Device } from './company/people.ts'
import type { Person } from './company/company.ts'
import { stringifyExactly } from './server/exactJson.ts'
import type { Line } from './server/line.ts'

export interface SignIn {
  person: Person
  device: Device
  /** The token signs the person in again without a password, until they log off. */
  token: string
}

export class Client {
  signIn: SignIn | undefined
  readonly line: Line

  constructor(line: Line) {
    this.line = line
  }

  get person(): Person | undefined {
    return this.signIn?.person
  }

  isSignedIn(): this is SignedInClient {
    return this.signIn !== undefined
  }

  send(frame: ProxyEvent | ProxyReply): void {
    this.line.send(stringifyExactly(frame), 'event' in frame ? frame.event : frame.action)
  }
}

export type SignedInClient = Client & { signIn: SignIn }
