// The WebSocket to the contact-centre service. It comes back by itself for as long as the session lives.
import { buildWsUrl } from '#ui/foundation/signIn/hosts.ts'
import { OMNI_SOCKET_PATH } from '#ui/contactCentre/omni.wire.ts'

export const OmniConnectionState = {
  DISCONNECTED: 'disconnected',
  CONNECTING: 'connecting',
  CONNECTED: 'connected',
  PENDING_RECONNECTION: 'pending_reconnection',
} as const
export type OmniConnectionState = (typeof OmniConnectionState)[keyof typeof OmniConnectionState]

/** How long the socket may take to open. */
const OPENING_TIMEOUT = 60_000
const OMNI_RECONNECT_BACKOFF = { initialReconnectInterval: 1000, maxReconnectInterval: 60_000 }
const SHORTEST_WAIT = 2 * OMNI_RECONNECT_BACKOFF.initialReconnectInterval

interface Listener {
  opened(): void
  /** The socket is gone. It comes back, unless it was closed from here. */
  lost(): void
  received(text: string): void
  changed(state: OmniConnectionState): void
}

export class OmniSocket {
  readonly #address: string
  readonly #listener: Listener
  #socket: WebSocket | undefined
  #timer: ReturnType<typeof setTimeout> | undefined
  #attempts = 0
  #triedAt = 0
  #isWaiting = false

  constructor(domain: string, token: string, listener: Listener) {
    this.#address = `${buildWsUrl(domain, OMNI_SOCKET_PATH)}?agent_token=${encodeURIComponent(token)}`
    this.#listener = listener
    this.#open()
  }

  get isOpen(): boolean {
    return this.#socket?.readyState === WebSocket.OPEN
  }

  send(frame: object): void {
    this.#socket?.send(JSON.stringify(frame))
  }

  /** Notes that the service has taken us, so that the waits after the next loss begin with the shortest. */
  settle(): void {
    this.#attempts = 0
  }

  /** Drops the socket, and takes a new one when its turn has come. */
  restart(): void {
    this.#drop()
    const { initialReconnectInterval, maxReconnectInterval } = OMNI_RECONNECT_BACKOFF
    this.#wait(Math.min(initialReconnectInterval * 2 ** ++this.#attempts, maxReconnectInterval))
    this.#listener.changed(OmniConnectionState.PENDING_RECONNECTION)
    this.#listener.lost()
  }

  /** Shortens the wait between two tries to the shortest, since somebody needs the service now. */
  hurry(): void {
    const sinceLast = performance.now() - this.#triedAt
    if (this.#isWaiting) this.#wait(Math.max(0, SHORTEST_WAIT - sinceLast))
  }

  /** Opens another socket at once, for another network: what was begun in the last one may hang for a minute. */
  openAnew(): void {
    this.#drop()
    this.#open()
  }

  close(): void {
    this.#drop()
    this.#listener.changed(OmniConnectionState.DISCONNECTED)
    this.#listener.lost()
  }

  #wait(delay: number): void {
    clearTimeout(this.#timer)
    this.#isWaiting = true
    this.#timer = setTimeout(() => this.#open(), delay)
  }

  #open(): void {
    this.#isWaiting = false
    this.#triedAt = performance.now()
    this.#listener.changed(OmniConnectionState.CONNECTING)
    const socket = new WebSocket(this.#address)
    this.#socket = socket
    this.#timer = setTimeout(() => this.restart(), OPENING_TIMEOUT)
    socket.onopen = () => {
      clearTimeout(this.#timer)
      this.#listener.changed(OmniConnectionState.CONNECTED)
      this.#listener.opened()
    }
    // An error needs no handler of its own, since the socket closes after it.
    socket.onclose = () => this.restart()
    socket.onmessage = ({ data }) => this.#listener.received(String(data))
  }

  #drop(): void {
    clearTimeout(this.#timer)
    this.#isWaiting = false
    const socket = this.#socket
    this.#socket = undefined
    if (!socket) return
    socket.onopen = socket.onclose = socket.onmessage = null
    socket.close()
  }
}
