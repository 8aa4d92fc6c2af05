// One client's XMPP stream over its WebSocket: reads and writes stanzas, and lets nobody further without a login.
import { randomUUID } from 'node:crypto'
import { createClient, JXT } from 'stanza'
import type { IQ, Message, Presence, SASL, Stream, StreamFeatures } from 'stanza/protocol'
import type { Line } from '#sandbox/server/line.ts'

/** Over a WebSocket a stream's frame says whether it opens or closes the stream. */
type FramedStream = Stream & { action?: 'open' | 'close' }

interface Stanzas {
  stream: FramedStream
  features: StreamFeatures
  sasl: SASL
  iq: IQ
  message: Message
  presence: Presence
}
type Received = { [Kind in keyof Stanzas]: { kind: Kind; stanza: Stanzas[Kind] } }[keyof Stanzas]

/** The stanzas that the program's XMPP library knows. The sandbox reads and writes them with the same library. */
const { stanzas: registry } = createClient({})

interface XmppListener {
  /** Says whether a user may come in. */
  signIn(client: XmppClient, user: string, password: string): boolean
  take(client: XmppClient, stanza: Received): void
}

export class XmppClient {
  /** The user's name: the local part of the address. */
  user = ''
  /** The client's full address. */
  jid = ''
  /** The address by which the client came. */
  readonly address: URL
  readonly line: Line
  readonly #domain: string
  readonly #listener: XmppListener

  constructor(line: Line, address: URL, domain: string, listener: XmppListener) {
    this.line = line
    this.address = address
    this.#domain = domain
    this.#listener = listener
    const parser = new JXT.StreamParser({ registry, wrappedStream: false })
    parser.on('data', (received: Received) => this.#take(received))
    parser.on('error', () => line.close())
    line.onText((text) => void parser.write(text))
  }

  send<Kind extends keyof Stanzas>(kind: Kind, stanza: Stanzas[Kind]): void {
    this.line.send(registry.export(kind, stanza)?.toString() ?? '', kind)
  }

  answer({ id, to }: IQ, result: Partial<IQ> = {}): void {
    const from = to && { from: to }
    this.send('iq', { id, ...from, to: this.jid, type: 'result', ...result })
  }

  refuse(request: IQ, condition: 'item-not-found' | 'not-acceptable' | 'service-unavailable'): void {
    this.answer(request, { type: 'error', error: { type: 'cancel', condition } })
  }

  #take(received: Received): void {
    const { kind, stanza } = received
    if (kind === 'stream') this.#open(stanza)
    else if (kind === 'sasl') this.#signIn(stanza)
    else if (!this.user) this.line.close()
    else if (kind === 'iq' && stanza.bind) {
      this.jid = `${this.user}@${this.#domain}/${stanza.bind.resource ?? randomUUID()}`
      this.answer(stanza, { bind: { jid: this.jid } })
    } else this.#listener.take(this, received)
  }

  #open({ action }: FramedStream): void {
    if (action === 'close') {
      this.send('stream', { action })
      this.line.close()
      return
    }
    this.send('stream', { action: 'open', from: this.#domain, id: randomUUID(), version: '1.0' })
    this.send('features', this.user ? { bind: {} } : { sasl: { mechanisms: ['PLAIN'] } })
  }

  #signIn(stanza: SASL): void {
    const [, user = '', password = ''] = 'value' in stanza ? String(stanza.value).split('\0') : []
    if (this.#listener.signIn(this, user, password)) {
      this.user = user
      this.send('sasl', { type: 'success' })
    } else this.send('sasl', { type: 'failure', condition: 'not-authorized' })
  }
}
