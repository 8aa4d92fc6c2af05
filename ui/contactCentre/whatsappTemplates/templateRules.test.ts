import { expect, test } from 'vitest'
import {
  isTitleValid,
  MESSAGE_MAX_LENGTH,
  suggestTitle,
  warningsOf,
  withNextPlaceholder,
} from '#ui/contactCentre/whatsappTemplates/templateRules.ts'
import {
  areAllFilled,
  fillPlaceholders,
  isPlaceholderSequenceValid,
  valuesInOrder,
} from '#ui/foundation/texts/placeholders.ts'

test.each([
  ['calibration_due ', true, 'calibration_due'],
  [' Calibration  Due!', false, 'calibration_due'],
  ['Años', false, 'aos'],
  ['  ', false, ''],
])('the title %j', (title, isValid, suggestion) => {
  expect(isTitleValid(title)).toBe(isValid)
  expect(suggestTitle(title)).toBe(suggestion)
})

test.each([
  ['Nothing to fill in', true],
  ['To {{1}} from {{2}}', true],
  ['To {{2}} from {{1}}', false],
  ['{{1}} and {{1}}', false],
  ['{{1}} and {{3}}', false],
  ['{{0}}', false],
  ['{{01}}', false],
])('the placeholders of %j', (message, isValid) => expect(isPlaceholderSequenceValid(message)).toBe(isValid))

test.each([
  ['Your order is on its way', []],
  ['Your order {{1}} is on its way', []],
  ['Your order {{1}}', ['starts-ends-placeholder']],
  ['Hello {{1}}!', ['too-many-variables']],
  ['We come on {{1}} \n {{2}} if that suits you', ['adjacent-variables']],
  ['{{1}}{{2}}', ['starts-ends-placeholder', 'too-many-variables', 'adjacent-variables']],
])('WhatsApp may mind %j for %j', (message, warnings) =>
  expect(warningsOf(message)).toEqual(warnings.map((name) => `cc.whatsapp-templates.warning-${name}`)),
)

test.each([
  ['', '{{1}}'],
  ['Hello', 'Hello {{1}}'],
  ['Hello ', 'Hello {{1}}'],
  ['Hello\n', 'Hello\n {{1}}'],
  ['{{2}} and {{1}}', '{{2}} and {{1}} {{3}}'],
  ['x'.repeat(MESSAGE_MAX_LENGTH - 5), 'x'.repeat(MESSAGE_MAX_LENGTH - 5)],
])('a placeholder after %j', (message, longer) => expect(withNextPlaceholder(message)).toBe(longer))

test('values go where their numbers stand, as they were typed', () => {
  const message = 'Total {{3}} for {{1}}, {{3}}'
  const values = { 1: ' Helga', 2: 'gone', 3: '$100' }
  expect(fillPlaceholders(message, values)).toBe('Total $100 for  Helga, $100')
  expect(fillPlaceholders(message, { 1: 'Helga' })).toBe('Total {{3}} for Helga, {{3}}')
  expect(valuesInOrder(message, values)).toEqual([' Helga', '$100'])
  expect(areAllFilled(message, values)).toBe(true)
  expect(areAllFilled(message, { ...values, 3: ' ' })).toBe(false)
})
