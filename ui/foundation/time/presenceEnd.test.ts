import { afterEach, expect, test, vi } from 'vitest'
import { PresenceStatusDuration } from '#host/types/presence.ts'
import { convertPresenceExpirationToMins } from '#ui/foundation/time/presenceEnd.ts'

afterEach(() => vi.useRealTimers())

// 3 June 2026 is a Wednesday.
test.each([
  ['TODAY', new Date(2026, 5, 3, 10), 839],
  ['TODAY', new Date(2026, 5, 3, 23, 59), 1],
  ['THIS_WEEK', new Date(2026, 5, 3, 10), 6599],
  ['THIS_WEEK', new Date(2026, 5, 6, 10), 2279],
  ['THIS_WEEK', new Date(2026, 5, 7, 10), 10919],
  ['FIVE_DAYS', new Date(2026, 5, 3, 10), 7200],
  ['ALWAYS', new Date(2026, 5, 3, 10), 0],
] as const)('%s, chosen at %s, ends after %i minutes', (choice, now, minutes) => {
  vi.useFakeTimers({ now })
  expect(convertPresenceExpirationToMins(PresenceStatusDuration[choice])).toBe(minutes)
})

test('what is no choice has no end', () => expect(convertPresenceExpirationToMins(99)).toBeUndefined())
