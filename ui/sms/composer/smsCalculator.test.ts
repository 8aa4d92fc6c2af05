import { expect, test } from 'vitest'
import { fullTextOf, getCount } from '#ui/sms/composer/smsCalculator.ts'

test.for([
  ['', 0, 160, 1],
  ['é', 160, 0, 1],
  ['a', 161, 145, 2],
  ['a', 307, 152, 3],
  ['a', 612, 0, 4],
  ['a', 613, 152, 5],
  ['€', 81, 144, 2],
  ['ł', 71, 63, 2],
  ['ł€', 134, 0, 4],
  ['😀', 1, 68, 1],
  ['`', 1, 69, 1],
] as const)('"%s" %i times leaves %i in part %i', ([piece, times, remaining, numberOfSMS]) => {
  expect(getCount(piece.repeat(times))).toEqual({ remaining, numberOfSMS })
})

test('the footer follows on a line of its own', () => {
  expect(fullTextOf(' Hi ', 'Larkfield\r\nSTOP ends this\n')).toBe('Hi\nLarkfield\nSTOP ends this')
  expect(fullTextOf('Hi', ' ')).toBe('Hi')
})
