// A mailbox answers a call and records what the caller says.
import type { Person } from '#sandbox/company/company.ts'
import type { Exchange } from './exchange.ts'
import type { Leg } from './legs/leg.ts'
import { FRAME_MS, FRAME_SAMPLES, mix } from './media/sound.ts'

const SHORTEST_MS = 1000
const LONGEST_MS = 120_000
/** How long a simulated caller's message is: they never stop talking. */
const SIMULATED_MS = 5000

export function takeMessage(exchange: Exchange, caller: Leg, owner: Person): void {
  const longest = caller.isAttended ? LONGEST_MS : SIMULATED_MS
  const frames: Int16Array[] = []
  caller.place = {
    listen({ sound }) {
      if (frames.push(mix(sound ? [sound] : [])) * FRAME_MS >= longest) caller.end()
    },
    left() {
      if (frames.length * FRAME_MS < SHORTEST_MS) return
      const samples = new Int16Array(frames.length * FRAME_SAMPLES)
      frames.forEach((frame, index) => samples.set(frame, index * FRAME_SAMPLES))
      exchange.emit('message', owner, caller.party, samples)
    },
  }
  caller.connect()
}
