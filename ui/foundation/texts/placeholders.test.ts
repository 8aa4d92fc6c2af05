// Reading the numbered places of a template.
import { expect, test } from 'vitest'
import { extractPlaceholderNumbers, extractPlaceholdersInOrder } from '#ui/foundation/texts/placeholders.ts'

test('placeholders are read as numbers, in their order or each once', () => {
  const text = '{{10}} {{3}} {{01}} {{3}} {4} {{five}}'
  expect(extractPlaceholdersInOrder(text)).toEqual([10, 3, 1, 3])
  expect(extractPlaceholderNumbers(text)).toEqual([1, 3, 10])
})
