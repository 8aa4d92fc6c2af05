// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from 'vitest'
import { getFormattedDate, getFormattedDateTime } from '#ui/foundation/time/dateLabels.ts'

afterEach(() => vi.useRealTimers())

test.each([
  [0, 'Today'],
  [1, 'Yesterday'],
  [6, 'Sat'],
  [7, 'Dec 26'],
  [359, 'Jan 8'],
  [360, 'Jan 7, 2025'],
])('late in the evening, %i days ago', (days, label) => {
  vi.setSystemTime(new Date(2026, 0, 2, 0, 5))
  expect(getFormattedDate(new Date(2026, 0, 2 - days, 23, 55), true)).toBe(label)
})

test('a date of another year has its year', () => {
  vi.setSystemTime(new Date(2026, 0, 2))
  expect(getFormattedDateTime(+new Date(2025, 11, 31, 9, 41, 30) * 1e6)).toMatch(/^Dec 31, 2025, 9:41\sAM$/)
})
