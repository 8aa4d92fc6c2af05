// A camera or a shared screen in a room: who receives it, and from where its packets come.
import type { RoomConsumer, VideoProfile } from '#ui/meetings/room.wire.ts'
import type { Consumer } from './consumer.ts'
import type { RoomPeer } from './room.ts'
import type { RtpFrame } from './transport.ts'

/** Where a producer's pictures come from: a client's camera or screen, or a film. */
export interface Source {
  /** The layers of a client's camera or screen that arrive right now. */
  readonly alive?: VideoProfile[]
  /** The best layer up to the wanted one that arrives now. */
  layerFor(wanted: VideoProfile): VideoProfile
  /** Asks for a key frame: a picture that needs no earlier one. */
  askKeyFrame(layer: VideoProfile): void
  /** Called when the first one begins to look, and when the last one has stopped. */
  follow?(isWatched: boolean): void
}

export class Producer {
  readonly id: number
  readonly peer: RoomPeer
  readonly source: Source
  readonly appData: RoomConsumer['appData']
  readonly consumers = new Set<Consumer>()
  #isPaused: boolean
  #isWatched = false

  constructor(
    peer: RoomPeer,
    source: Source,
    { id, appData, paused = false }: { id: number; appData: RoomConsumer['appData']; paused?: boolean },
  ) {
    this.id = id
    this.peer = peer
    this.source = source
    this.appData = appData
    this.#isPaused = paused
  }

  get isPaused(): boolean {
    return this.#isPaused
  }

  /** Pauses or resumes, as the sending peer wishes. */
  setPaused(isPaused: boolean): void {
    if (isPaused === this.#isPaused) return
    this.#isPaused = isPaused
    for (const consumer of this.consumers) {
      const about = { id: consumer.id, peerName: this.peer.name }
      consumer.peer.notify?.(isPaused ? 'consumerPaused' : 'consumerResumed', about)
      consumer.restart()
    }
  }

  /** To be called after whatever may have changed who looks. */
  follow(): void {
    const isWatched = !this.#isPaused && [...this.consumers].some(({ isReceiving }) => isReceiving)
    if (isWatched === this.#isWatched) return
    this.#isWatched = isWatched
    this.source.follow?.(isWatched)
  }

  send(frame: RtpFrame, payload: Buffer, layer: VideoProfile): void {
    if (!this.#isPaused) for (const consumer of this.consumers) consumer.take(frame, payload, layer)
  }
}
