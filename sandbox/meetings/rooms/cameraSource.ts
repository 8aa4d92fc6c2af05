// The packets of a client's camera or screen, sorted by layer.
import { layers, type RoomRtpParameters, type VideoProfile } from '#ui/meetings/room.wire.ts'
import { LAYER_ID_EXTENSION } from './codec.ts'
import { IncomingStream } from './incomingStream.ts'
import type { Producer, Source } from './producer.ts'
import type { MediaTransport, RtpReceived, StreamReport } from './transport.ts'

export class CameraSource implements Source {
  readonly transport: MediaTransport
  readonly #streams = new Map<number, IncomingStream>()
  /** The layers whose streams have no known number, by the id that their packets carry. */
  readonly #byLayerId = new Map<string, VideoProfile>()
  readonly #layerIdExtension: number | undefined

  constructor(
    transport: MediaTransport,
    { encodings, headerExtensions }: Pick<RoomRtpParameters, 'encodings' | 'headerExtensions'>,
  ) {
    this.transport = transport
    this.#layerIdExtension = headerExtensions.find(({ uri }) => uri === LAYER_ID_EXTENSION)?.id
    for (const [index, { ssrc, encodingId, profile }] of encodings.entries()) {
      const layer = encodings.length > 1 ? (profile ?? layers[index] ?? 'default') : 'default'
      if (ssrc !== undefined) this.#streams.set(ssrc, new IncomingStream(layer, ssrc))
      else if (encodingId !== undefined) this.#byLayerId.set(encodingId, layer)
    }
  }

  /** Which layers arrive right now. */
  get alive(): VideoProfile[] {
    return [...this.#streams.values()].filter(({ isAlive }) => isAlive).map(({ layer }) => layer)
  }

  layerFor(wanted: VideoProfile): VideoProfile {
    const { alive } = this
    const most = wanted === 'default' ? layers.length : layers.indexOf(wanted) + 1
    return layers.slice(0, most).findLast((layer) => alive.includes(layer)) ?? alive[0] ?? 'default'
  }

  askKeyFrame(wanted: VideoProfile): void {
    for (const [ssrc, { layer }] of this.#streams) if (layer === wanted) this.transport.askKeyFrame(ssrc)
  }

  /** Takes a packet. Those of other producers on the same transport are left alone. */
  take(packet: RtpReceived, producer: Producer): void {
    const stream = this.#streams.get(packet.ssrc) ?? this.#meet(packet)
    if (!stream) return
    stream.count(packet)
    producer.send(packet, packet.payload, stream.layer)
  }

  noteClock(ssrc: number, lsr: number): void {
    this.#streams.get(ssrc)?.noteClock(lsr)
  }

  report(): StreamReport[] {
    return [...this.#streams.values()].flatMap((stream) => stream.report() ?? [])
  }

  #meet({ ssrc, extensions }: RtpReceived): IncomingStream | undefined {
    const id = extensions.find((extension) => extension.id === this.#layerIdExtension)?.payload.toString()
    const layer = id === undefined ? undefined : this.#byLayerId.get(id)
    if (!layer) return undefined
    const stream = new IncomingStream(layer, ssrc)
    this.#streams.set(ssrc, stream)
    return stream
  }
}
