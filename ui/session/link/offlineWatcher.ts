// Gives the link up when the network stays away. A short gap is no reason: the link may well survive it.
import { logger } from '#ui/foundation/logger.ts'
import { NetworkEvents, networkMonitor } from '#ui/session/link/networkMonitor.ts'

const OFFLINE_CLOSE_DELAY_MS = 10_000

export class OfflineWatcher {
  readonly #onOfflineTimeout: () => void
  #stopListening: (() => void)[] = []
  #closing: ReturnType<typeof setTimeout> | undefined

  constructor({ onOfflineTimeout }: { onOfflineTimeout: () => void }) {
    this.#onOfflineTimeout = onOfflineTimeout
  }

  start(): void {
    this.stop()
    this.#stopListening = [
      networkMonitor.emitter.on(NetworkEvents.OFFLINE, () => this.#wait()),
      networkMonitor.emitter.on(NetworkEvents.ONLINE, () => this.#relax()),
    ]
  }

  stop(): void {
    for (const stop of this.#stopListening) stop()
    this.#stopListening = []
    clearTimeout(this.#closing)
    this.#closing = undefined
  }

  /** The first notice counts; more of them don't prolong the wait. */
  #wait(): void {
    if (this.#closing !== undefined) return
    logger.cvproxy.info('[CONN] Network offline detected — waiting before force-close', {
      delayMs: OFFLINE_CLOSE_DELAY_MS,
    })
    this.#closing = setTimeout(() => {
      this.#closing = undefined
      logger.cvproxy.warn('[CONN] Still offline after delay — force-closing socket')
      this.#onOfflineTimeout()
    }, OFFLINE_CLOSE_DELAY_MS)
  }

  #relax(): void {
    if (this.#closing === undefined) return
    logger.cvproxy.info('[CONN] Network restored — cancelling force-close')
    clearTimeout(this.#closing)
    this.#closing = undefined
  }
}
