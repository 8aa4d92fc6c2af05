// The assistant server's listeners, which only this computer reaches, and their end.
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { findRefusal } from '#host/services/assistant/guards.ts'
import type { Protocol } from '#host/services/assistant/protocol.ts'
import { log } from '#host/services/log/log.ts'

const CLOSE_MS = 5000

type Verifier = (authorization: string) => boolean

export class AssistantServer {
  readonly #protocol: Protocol
  /** What checks a token, or nothing while no token is asked for. */
  readonly #verifier: () => Verifier | undefined
  #servers: Server[] = []
  #isStopping = false
  port = 0

  constructor(protocol: Protocol, verifier: () => Verifier | undefined) {
    this.#protocol = protocol
    this.#verifier = verifier
  }

  /** Listens at the first free one of the ports. Fails where not even one of the system's choice can be had. */
  async start(ports: readonly number[]): Promise<void> {
    const server = await this.#listenAtFirst([...ports, 0])
    this.port = (server.address() as AddressInfo).port
    const [preferred] = ports
    const remark = this.port === preferred ? '' : ` (preferred ${preferred} was taken)`
    log.info(`MCP server listens on port ${this.port}${remark}`)
    await this.#listen('::1', this.port).catch((error: unknown) =>
      log.warn('MCP server (IPv6) listen failed — localhost via ::1 will not work:', error),
    )
  }

  /** Whoever asks from now on gets no answer; what is being answered has a moment to end. */
  async stop(): Promise<void> {
    this.#isStopping = true
    await this.#protocol.close()
    await Promise.all(this.#servers.map(closeServer))
    log.info('MCP server stopped')
  }

  async #listenAtFirst([port = 0, ...others]: number[]): Promise<Server> {
    try {
      return await this.#listen('127.0.0.1', port)
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'EADDRINUSE' || port === 0) throw error
      return this.#listenAtFirst(others)
    }
  }

  async #listen(host: string, port: number): Promise<Server> {
    const server = createServer((request, response) => void this.#answer(request, response))
    await new Promise<void>((resolve, reject) => {
      server.once('error', reject)
      server.listen(port, host, resolve)
    })
    this.#servers.push(server)
    return server
  }

  async #answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    // A server that closes still takes requests on the connections that it has.
    if (this.#isStopping) {
      request.socket.destroy()
      return
    }
    // Without this, a stop would wait for as long as the client keeps the connection.
    response.once('close', () => this.#isStopping && request.socket.end())
    const refusal = findRefusal(request, this.port, this.#verifier())
    if (refusal) {
      response.writeHead(refusal.status, { 'Content-Type': 'application/json' })
      response.end(JSON.stringify({ error: refusal.reason }))
      return
    }
    try {
      await this.#protocol.answer(request, response)
    } catch (error) {
      // The client has gone before it had its answer.
      log.debug('MCP request ended:', error)
      response.destroy()
    }
  }
}

async function closeServer(server: Server): Promise<void> {
  const timer = setTimeout(() => {
    log.warn('MCP server close timed out — forcing destroy')
    server.closeAllConnections()
  }, CLOSE_MS)
  await new Promise<unknown>((resolve) => server.close(resolve))
  clearTimeout(timer)
}
