// How long the program waits before it signs in again.
import { expect, test, vi } from 'vitest'
import { nextAttempt } from './reconnectBackoff.ts'

/** The pauses before attempts in a row, given whether each failure before them was an answer. */
function pauses(answers: readonly boolean[]): (number | undefined)[] {
  let attempts = 0
  return answers.map((wasAnswered) => {
    const next = nextAttempt(attempts, wasAnswered)
    attempts = next?.attempt ?? attempts
    return next?.delayMs
  })
}

test('seven attempts with longer and longer pauses', () => {
  const expected = [500, 1000, 3000, 7000, 15_000, 30_000, 60_000, undefined]
  expect(pauses(expected.map(() => true))).toEqual(expected)
})

test('short sessions make the pauses longer, and use up no attempt', () => {
  const pauseAfter = (shortSessions: number, attempts = 0) =>
    nextAttempt(attempts, true, shortSessions)?.delayMs
  expect([0, 1, 2, 3, 4, 5, 50].map((count) => pauseAfter(count))).toEqual([
    500, 500, 1000, 3000, 7000, 7000, 7000,
  ])
  expect([4, 5, 6, 7].map((attempts) => pauseAfter(50, attempts))).toEqual([
    15_000,
    30_000,
    60_000,
    undefined,
  ])
})

test('a server that nobody reaches is tried every few seconds until it is there, by each client at its own time', () => {
  const random = vi.spyOn(Math, 'random').mockReturnValue(0)
  const silent = Array<boolean>(6).fill(false)
  expect(pauses([...silent, true])).toEqual([500, 1000, 3000, 7000, 7000, 7000, 15_000])
  random.mockReturnValue(1)
  expect(pauses(silent).at(-1)).toBe(3500)
  vi.restoreAllMocks()
})
