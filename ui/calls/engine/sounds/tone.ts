// The tone of a phone's key: one pitch for its row and one for its column.

const KEYS = '123456789*0#'
const ROW_HZ = [697, 770, 852, 941]
const COLUMN_HZ = [1209, 1336, 1477]

export class Tone {
  readonly #context: AudioContext
  #oscillators: OscillatorNode[] = []

  constructor(context: AudioContext) {
    this.#context = context
  }

  /** Does nothing while a tone plays, or for what is no key. */
  start(key: string): void {
    const at = key.length === 1 ? KEYS.indexOf(key) : -1
    if (at === -1 || this.#oscillators.length) return
    const context = this.#context
    const gain = new GainNode(context, { gain: 0.25 })
    gain
      .connect(new BiquadFilterNode(context, { type: 'lowpass', frequency: 8000 }))
      .connect(context.destination)
    this.#oscillators = [ROW_HZ[Math.floor(at / 3)], COLUMN_HZ[at % 3]].map((frequency) => {
      const oscillator = new OscillatorNode(context, { frequency })
      oscillator.connect(gain)
      oscillator.start()
      return oscillator
    })
  }

  stop(): void {
    for (const oscillator of this.#oscillators.splice(0)) oscillator.stop()
  }
}
