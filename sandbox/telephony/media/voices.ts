// The voices of simulated people: what comes out of phones at which nobody sits.
import { createHash } from 'node:crypto'
import { FRAME_MS, FRAME_SAMPLES, SAMPLE_RATE } from './sound.ts'

/** A voice gives a frame of sound at every beat of the clock, and may be given what it hears. */
export interface Voice {
  speak(): Int16Array | undefined
  hear?(frame: Int16Array): void
}

export const silent: Voice = { speak: () => undefined }

/** One frame of the tone that a caller hears while the other phone rings. It repeats without a seam. */
export const ringTone = Int16Array.from(
  { length: FRAME_SAMPLES },
  (_, index) => 9000 * Math.sin((2 * Math.PI * 450 * index) / SAMPLE_RATE),
)

/** A voice that talks without end. The same speaker always sounds the same. */
export function talking(speaker: string): Voice {
  let speech: Int16Array | undefined
  let at = 0
  return {
    speak() {
      speech ??= babble(speaker, 8)
      at = (at + FRAME_SAMPLES) % speech.length
      return speech.subarray(at, at + FRAME_SAMPLES)
    },
  }
}

const ECHO_DELAY_MS = 400

/** A voice that repeats what it has heard, late enough to be told from one's own. */
export function echoing(): Voice {
  const heard: Int16Array[] = []
  return {
    speak: () => (heard.length >= ECHO_DELAY_MS / FRAME_MS ? heard.shift() : undefined),
    hear: (frame) => void heard.push(frame),
  }
}

/** The two resonances, in hertz, that make a vowel: a, e, i, o, u. */
const VOWELS = [
  [730, 1090],
  [530, 1840],
  [270, 2290],
  [570, 840],
  [300, 870],
] as const

/** Makes something like speech through a wall: syllables, words, and a breath after a few of them. */
export function babble(speaker: string, seconds: number): Int16Array {
  let draws = 0
  const random = () => createHash('sha256').update(`${speaker} ${draws++}`).digest().readUInt16BE() / 0x10000
  const samples = new Int16Array(seconds * SAMPLE_RATE)
  const pitch = 100 + 120 * random()
  for (let at = 0; at < samples.length;) {
    const length = Math.floor((0.12 + 0.18 * random()) * SAMPLE_RATE)
    const vowel = VOWELS[Math.floor(random() * VOWELS.length)] ?? VOWELS[0]
    saySyllable(
      samples.subarray(at, at + length),
      pitch * (0.9 + 0.25 * random()),
      vowel,
      0.4 + 0.6 * random(),
    )
    const pause = random()
    at += length + (pause > 0.88 ? 0.45 : pause > 0.5 ? 0.07 : 0) * SAMPLE_RATE
    at = Math.floor(at)
  }
  return samples
}

function saySyllable(into: Int16Array, pitch: number, vowel: readonly number[], stress: number): void {
  const overtones = Array.from({ length: Math.floor(2600 / pitch) }, (_, index) => {
    const hertz = pitch * (index + 1)
    return { hertz, weight: vowel.reduce((sum, peak) => sum + 1 / (1 + ((hertz - peak) / 110) ** 2), 0) }
  })
  const gain = (14_000 * stress) / overtones.reduce((sum, { weight }) => sum + weight, 0)
  for (let index = 0; index < into.length; index++) {
    const turn = (2 * Math.PI * index) / SAMPLE_RATE
    const wave = overtones.reduce((sum, { hertz, weight }) => sum + weight * Math.sin(hertz * turn), 0)
    into[index] = gain * wave * Math.sin((Math.PI * index) / into.length)
  }
}
