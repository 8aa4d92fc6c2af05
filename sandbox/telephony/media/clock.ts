// The beat at which sound moves: one frame for every 20 ms that have passed, however late the timer comes.
import { FRAME_MS } from './sound.ts'

/** After a longer stall the lost time is given up: nobody wants to hear sound that is so late. */
const MOST_FRAMES_AT_ONCE = 10

export class Clock {
  readonly #beat: () => void
  #timer: NodeJS.Timeout | undefined
  #due = 0

  constructor(beat: () => void) {
    this.#beat = beat
  }

  start(): void {
    if (this.#timer) return
    this.#due = performance.now()
    this.#timer = setInterval(() => this.#catchUp(), FRAME_MS / 2).unref()
  }

  stop(): void {
    clearInterval(this.#timer)
    this.#timer = undefined
  }

  #catchUp(): void {
    const now = performance.now()
    this.#due = Math.max(this.#due, now - MOST_FRAMES_AT_ONCE * FRAME_MS)
    for (; this.#timer && this.#due <= now; this.#due += FRAME_MS) this.#beat()
  }
}
