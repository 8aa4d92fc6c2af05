// A DNS server for one question: where are the client proxies of the company's domain?
import { createSocket, type Socket } from 'node:dgram'
import { once } from 'node:events'
import { decode, encode, RECURSION_DESIRED, type Answer } from 'dns-packet'

export interface ServiceTarget {
  host: string
  /** Targets with a lower priority are asked first. */
  priority: number
  /** Of targets with the same priority, one with a higher weight is chosen more often. */
  weight: number
}

const NAME_ERROR = 3

export class NameServer {
  targets: ServiceTarget[]
  readonly #socket: Socket
  readonly #service: string

  static async start(domain: string, port = 0): Promise<NameServer> {
    const socket = createSocket('udp4')
    const server = new NameServer(socket, domain)
    socket.bind(port, '127.0.0.1')
    await once(socket, 'listening')
    return server
  }

  private constructor(socket: Socket, domain: string) {
    this.#socket = socket
    this.#service = `_cvproxy._tcp.${domain}`
    this.targets = [{ host: `pbx.${domain}`, priority: 10, weight: 10 }]
    socket.on('message', (question, { port, address }) => {
      const answer = this.#answer(question)
      if (answer) socket.send(answer, port, address)
    })
    // A lost answer does no harm: only tests and demos ask here, and they ask again.
    socket.on('error', () => undefined)
    socket.unref()
  }

  get address(): string {
    const { address, port } = this.#socket.address()
    return `${address}:${port}`
  }

  close(): void {
    this.#socket.close()
  }

  #answer(question: Buffer): Buffer | undefined {
    try {
      const { id = 0, questions = [] } = decode(question)
      const isOurs = questions.some(
        ({ type, name }) => type === 'SRV' && name.toLowerCase() === this.#service,
      )
      const answers = isOurs ? this.targets.map((target) => this.#record(target)) : []
      const flags = RECURSION_DESIRED | (answers.length > 0 ? 0 : NAME_ERROR)
      return encode({ type: 'response', id, flags, questions, answers })
    } catch {
      // The packet was no DNS message.
      return undefined
    }
  }

  #record({ host: target, priority, weight }: ServiceTarget): Answer {
    return { type: 'SRV', name: this.#service, ttl: 0, data: { target, port: 443, priority, weight } }
  }
}
