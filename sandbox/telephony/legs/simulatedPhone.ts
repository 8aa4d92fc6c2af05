// A phone that exists only in the sandbox: a desk phone, a mobile, somebody outside, an announcement.
import type { Voice } from '#sandbox/telephony/media/voices.ts'
import { Cause, Phone } from './phone.ts'

/** How long somebody takes to answer. */
export const RINGING_MS = 1500

/**
 * What the phone does by itself, and after how many milliseconds. Without anything it rings, or goes on, until it is
 * told otherwise.
 */
export interface Script {
  answersAfter?: number
  endsAfter?: number
  cause?: Cause
}

export class SimulatedPhone extends Phone {
  readonly #voice: Voice
  readonly #timers: NodeJS.Timeout[] = []

  constructor(voice: Voice, { answersAfter, endsAfter, cause = Cause.HUNG_UP }: Script = {}) {
    super()
    this.#voice = voice
    this.#after(answersAfter, () => this.emit('answered'))
    this.#after(endsAfter, () => this.emit('ended', cause))
  }

  hangUp(): void {
    for (const timer of this.#timers) clearTimeout(timer)
  }

  speak(): Int16Array | undefined {
    return this.#voice.speak()
  }

  hear(frame: Int16Array): void {
    this.#voice.hear?.(frame)
  }

  #after(ms: number | undefined, act: () => void): void {
    if (ms !== undefined) this.#timers.push(setTimeout(act, ms).unref())
  }
}
