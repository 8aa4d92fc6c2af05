// How the text of a time is read.
import { expect, test } from 'vitest'
import { parseTimeStringToDate } from '#ui/foundation/time/clockTime.ts'

test.each([
  ['09:30', 9, 30],
  ['7', 7, 0],
  ['ab:cd', 0, 0],
  [undefined, 0, 0],
  ['25:70', 2, 10],
])('%s is %i:%i', (text, hours, minutes) => {
  expect(parseTimeStringToDate(text)).toEqual({ hours, minutes, seconds: 0 })
})
