// One layer of a client's camera or screen as it arrives, and what the client is told about that.
import type { VideoProfile } from '#ui/meetings/room.wire.ts'
import { VIDEO_CLOCK_RATE } from './codec.ts'
import type { RtpFrame, StreamReport } from './transport.ts'

/** After this silence a layer counts as stopped: clients stop one for want of bandwidth or of pixels. */
const SILENCE_MS = 1500

export class IncomingStream {
  readonly layer: VideoProfile
  readonly #ssrc: number
  #lastAt = -Infinity
  #count = 0
  #first = 0
  #highest = 0
  #reported = { expected: 0, lost: 0 }
  #transit: number | undefined
  #jitter = 0
  #clock = { lsr: 0, at: 0 }

  constructor(layer: VideoProfile, ssrc: number) {
    this.layer = layer
    this.#ssrc = ssrc
  }

  get isAlive(): boolean {
    return performance.now() - this.#lastAt < SILENCE_MS
  }

  count({ sequenceNumber, timestamp }: RtpFrame): void {
    this.#lastAt = performance.now()
    if (this.#count++ === 0) this.#first = this.#highest = sequenceNumber
    // The numbers of packets have 16 bits and begin again after the last. A packet that is late isn't such a beginning.
    const ahead = (sequenceNumber - this.#highest) & 0xffff
    if (ahead < 0x8000) this.#highest += ahead
    const transit = (this.#lastAt * VIDEO_CLOCK_RATE) / 1000 - timestamp
    if (this.#transit !== undefined) this.#jitter += (Math.abs(transit - this.#transit) - this.#jitter) / 16
    this.#transit = transit
  }

  noteClock(lsr: number): void {
    this.#clock = { lsr, at: performance.now() }
  }

  report(): StreamReport | undefined {
    if (this.#count === 0) return undefined
    const expected = this.#highest - this.#first + 1
    const lost = Math.max(0, expected - this.#count)
    const before = this.#reported
    this.#reported = { expected, lost }
    const fraction = (lost - before.lost) / Math.max(1, expected - before.expected)
    const { lsr, at } = this.#clock
    return {
      ssrc: this.#ssrc,
      fractionLost: Math.max(0, Math.min(255, Math.round(fraction * 256))),
      packetsLost: lost,
      highestSequence: this.#highest,
      jitter: Math.round(this.#jitter),
      lsr,
      dlsr: lsr ? Math.round((performance.now() - at) * 65.536) : 0,
    }
  }
}
