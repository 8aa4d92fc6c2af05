// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { stripTags } from '#ui/widgets/text/stripTags.ts'

test.each([
  ['Is it <b>really</b> 0 mm?<br>', 'Is it really 0 mm?'],
  ['<a href="https://a.example">here</a>', 'here'],
  ['John <john@example.com>', 'John <john@example.com>'],
  ['a<b and c>d', 'a<b and c>d'],
  ['<station> 4', '<station> 4'],
  ['<b></b>', '<b></b>'],
])('%s reads as %s', (text, shown) => expect(stripTags(text)).toBe(shown))
