import { expect, test } from 'vitest'
import {
  formatDuration,
  formatFullDuration,
  formatTimeDuration,
  parseTimeStringToMinutes,
  parseTimeStringToSeconds,
} from '#ui/foundation/time/duration.ts'

test.each([
  [0, ''],
  [30, '< 1 min '],
  [90, '1 min'],
  [3600, '1h'],
  [3660, '1h 1 min'],
  [86400 + 2 * 3600 + 184, '1d 2h'],
  [40 * 86400, '40d'],
])('%i seconds read %j', (seconds, text) => expect(formatDuration(seconds, true)).toBe(text))

test('units can be marked up as small text', () => {
  expect(formatDuration(3_660_000, false, true)).toBe(
    '1<span class="xs">h </span>1<span class="xs">min </span>',
  )
})

const DAY = 86_400
test.each([
  [null, {}, 'N/A'],
  [null, { emptyText: '-' }, '-'],
  [0, {}, '<1min'],
  [0, { compact: true }, '0'],
  [59, {}, '<1min'],
  [59, { showSeconds: true }, '59s'],
  [59, { showSeconds: true, compact: true }, '<1min'],
  [125, { showSeconds: true }, '2min'],
  [3725, {}, '1h 2min'],
  [DAY + 3661, {}, '1d 1h'],
  [31 * DAY, {}, '1mo'],
  [120 * DAY + 3600, {}, '4mo'],
  [366 * DAY, {}, '1y 1d'],
  [-5, { showSeconds: true }, '<1min'],
])('a span of %s seconds with %o reads %j', (seconds, options, text) =>
  expect(formatTimeDuration(seconds, options)).toBe(text),
)

test.each([
  [0, '0s'],
  [3725, '1h 2min 5s'],
  [59.7, '1min'],
  [90_000, '25h'],
])('%d seconds are %j in full', (seconds, text) => expect(formatFullDuration(seconds)).toBe(text))

test.each([
  ['01:30', 5400, 90],
  ['2', 7200, 0],
  ['1:2:3', 3723, 62],
  ['1:2:3:4', 3723, 62],
  ['10:', NaN, 0],
  ['a:10', NaN, 0],
  ['', NaN, 0],
])('%j is %d seconds and %i minutes', (text, seconds, minutes) => {
  expect(parseTimeStringToSeconds(text)).toBe(seconds)
  expect(parseTimeStringToMinutes(text)).toBe(minutes)
})
