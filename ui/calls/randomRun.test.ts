// @vitest-environment happy-dom
// Random things happen to a user's calls, by their own hand, by the others and by the PBX. At each halt the screen agrees with the
// exchange. A long run by hand: CALL_SEEDS=500 CALL_STEPS=60 npx vitest run --project=unit ui/calls/randomRun
// One that fails is played again without each of its steps, and the shortest sequence that still fails is printed.
import { expect, onTestFinished, test, vi } from 'vitest'
import { disagreements } from '#ui/calls/testing/agreement.ts'
import { Desk } from '#ui/calls/testing/desk.ts'
import { dice } from '#ui/calls/testing/dice.ts'
import { makeMove } from '#ui/calls/testing/moves.ts'

const FIRST_SEED = Number(process.env.CALL_FIRST_SEED ?? 1)
const SEEDS = Number(process.env.CALL_SEEDS ?? 2)
const STEPS = Number(process.env.CALL_STEPS ?? 30)
const STEPS_BETWEEN_HALTS = 5

/** How long a halt lasts: until each phone that answers by itself has answered, and nothing waits for a while any more. */
const HALT_MS = 6000

/** How long a report may be on its way, also over the slower connection. */
const ON_ITS_WAY_MS = 1000

/** How long a failure is shortened. */
const SHORTENING_MS = 60_000

interface Outcome {
  story: string[]
  found: string[]
}

/** Plays the given steps of a seed, up to the first halt at which something is wrong. */
async function play(seed: number, steps: readonly number[]): Promise<Outcome> {
  const desk = await Desk.open(seed % 2 ? 'nora' : 'agnieszka')
  const story: string[] = []
  const found: string[] = []
  vi.spyOn(Math, 'random').mockImplementation(dice(seed).next)
  const halt = async () => {
    await desk.pass(HALT_MS)
    if ((await disagreements(desk)).length === 0) return
    // The exchange may have done something in this very moment, and the page hasn't heard of it yet.
    await desk.pass(ON_ITS_WAY_MS)
    found.push(...(await disagreements(desk)))
  }
  try {
    for (const step of steps) {
      // Each step has dice of its own, so that it stays much the same when others are left out.
      const random = dice(seed * 10_000 + step)
      await desk.pass(random.pick([0, 100, 1000, 3000]) ?? 0)
      story.push(`${step}. ${await makeMove(desk, random)}`)
      if (step % STEPS_BETWEEN_HALTS === 0) await halt()
      if (found.length > 0) break
    }
    if (found.length === 0) await halt()
  } catch (error) {
    found.push(String(error instanceof Error ? error.stack : error))
  } finally {
    await desk.close()
  }
  return { story, found }
}

/** Leaves out whatever the failure doesn't need. */
async function shorten(seed: number, steps: readonly number[], failure: Outcome): Promise<Outcome> {
  let shortest = failure
  let needed = steps.slice(0, failure.story.length)
  const end = Date.now() + SHORTENING_MS
  for (let size = Math.ceil(needed.length / 2); size > 0; size = size > 1 ? Math.ceil(size / 2) : 0)
    for (let at = 0; at < needed.length && Date.now() < end;) {
      const rest = needed.toSpliced(at, size)
      const outcome = await play(seed, rest)
      if (outcome.found.length > 0) {
        shortest = outcome
        needed = rest.slice(0, outcome.story.length)
      } else at += size
    }
  return shortest
}

test.for(Array.from({ length: SEEDS }, (_, at) => FIRST_SEED + at))(
  'seed %i',
  { timeout: 60_000 + STEPS * 3000 },
  async (seed) => {
    onTestFinished(() => void vi.useRealTimers())
    const steps = Array.from({ length: STEPS }, (_, at) => at + 1)
    const outcome = await play(seed, steps)
    if (outcome.found.length === 0) return
    const { story, found } = await shorten(seed, steps, outcome)
    expect.fail([...found, ...story].join('\n'))
  },
)
