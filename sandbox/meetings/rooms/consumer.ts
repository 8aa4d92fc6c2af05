// What one peer receives of another's camera or screen: one stream with numbers of its own, whichever layer it comes from.
import { randomInt } from 'node:crypto'
import type { RoomConsumer, VideoProfile } from '#ui/meetings/room.wire.ts'
import { VIDEO_CLOCK_RATE, videoCodec } from './codec.ts'
import type { Producer } from './producer.ts'
import type { RoomPeer } from './room.ts'
import type { MediaTransport, RtpFrame } from './transport.ts'

const STAMPS_PER_MS = VIDEO_CLOCK_RATE / 1000

export class Consumer {
  readonly id = randomInt(1, 2 ** 31)
  readonly ssrc = randomInt(1, 2 ** 31)
  readonly peer: RoomPeer
  readonly #producer: Producer
  #transport: MediaTransport | undefined
  #isPaused = false
  #wanted: VideoProfile = 'default'
  #layer: VideoProfile | undefined
  /** The layer that takes over with its next key frame. */
  #next: VideoProfile | undefined
  #told: VideoProfile | undefined
  /** The last packet that was sent, and by how much its numbers differ from the layer's own. */
  #sent = { sequenceNumber: 0, timestamp: 0, at: 0 }
  #shift: { sequenceNumber: number; timestamp: number } | undefined

  constructor(producer: Producer, peer: RoomPeer) {
    this.#producer = producer
    this.peer = peer
    producer.consumers.add(this)
    peer.consumers.set(this.id, this)
  }

  get record(): RoomConsumer {
    const { peer, isPaused, appData } = this.#producer
    return {
      id: this.id,
      kind: 'video',
      peerName: peer.name,
      paused: isPaused,
      preferredProfile: this.#wanted,
      effectiveProfile: this.#layer ?? null,
      appData,
      rtpParameters: {
        codecs: [videoCodec],
        headerExtensions: [],
        encodings: [{ ssrc: this.ssrc }],
        rtcp: { cname: peer.name, reducedSize: true, mux: true },
      },
    }
  }

  get isReceiving(): boolean {
    return this.#transport?.isOpen === true && !this.#isPaused
  }

  isOn(transport: MediaTransport): boolean {
    return this.#transport === transport
  }

  enable(transport: MediaTransport, isPaused: boolean, wanted: VideoProfile): void {
    this.#transport = transport
    this.#isPaused = isPaused
    this.#wanted = wanted
    this.restart()
  }

  /** Pauses or resumes, as the receiving peer wishes. */
  setPaused(isPaused: boolean): void {
    this.#isPaused = isPaused
    this.restart()
  }

  prefer(wanted: VideoProfile): void {
    this.#wanted = wanted
    this.choose()
  }

  /**
   * Chooses the layer to send. Layers come and go with the sender's bandwidth. This is called again and again: a
   * request for a key frame can get lost, as can its answer, and browsers pass over one that comes right after another.
   */
  choose(): void {
    if (!this.isReceiving) return
    const layer = this.#producer.source.layerFor(this.#wanted)
    if (layer === this.#layer) return
    this.#next = layer
    this.askKeyFrame()
  }

  /** Begins anew with a whole picture: after a gap, nothing else can be decoded. */
  restart(): void {
    this.#layer = undefined
    this.#next = undefined
    this.#producer.follow()
    this.choose()
  }

  askKeyFrame(): void {
    const layer = this.#next ?? this.#layer
    if (layer) this.#producer.source.askKeyFrame(layer)
  }

  take(frame: RtpFrame, payload: Buffer, layer: VideoProfile): void {
    if (!this.isReceiving) return
    if (layer === this.#next && isKeyFrame(payload)) this.#switchTo(layer)
    if (layer !== this.#layer) return
    const now = performance.now()
    const { sequenceNumber, timestamp, at } = this.#sent
    this.#shift ??= {
      sequenceNumber: sequenceNumber + 1 - frame.sequenceNumber,
      timestamp: timestamp + Math.round((now - (at || now)) * STAMPS_PER_MS) - frame.timestamp,
    }
    this.#sent = {
      sequenceNumber: (frame.sequenceNumber + this.#shift.sequenceNumber) & 0xffff,
      timestamp: (frame.timestamp + this.#shift.timestamp) >>> 0,
      at: now,
    }
    this.#transport?.sendVideo({ ...this.#sent, ssrc: this.ssrc, marker: frame.marker }, payload)
  }

  close(): void {
    this.#producer.consumers.delete(this)
    this.peer.consumers.delete(this.id)
    this.#producer.follow()
  }

  #switchTo(layer: VideoProfile): void {
    this.#layer = layer
    this.#next = undefined
    this.#shift = undefined
    if (layer === this.#told) return
    this.#told = layer
    const { name: peerName } = this.#producer.peer
    this.peer.notify?.('consumerEffectiveProfileChanged', { id: this.id, peerName, profile: layer })
  }
}

/** VP8's payload begins with a descriptor of 1 to 6 bytes. Behind it, at the start of a key frame, is a byte whose last bit is 0. */
function isKeyFrame(payload: Buffer): boolean {
  const [first = 0, extensions = 0] = payload
  const isFrameStart = (first & 0x17) === 0x10
  let at = 1
  if (first & 0x80) {
    at = 2
    if (extensions & 0x80) at += (payload[at] ?? 0) & 0x80 ? 2 : 1
    if (extensions & 0x40) at++
    if (extensions & 0x30) at++
  }
  return isFrameStart && ((payload[at] ?? 1) & 1) === 0
}
