import { expect, test } from 'vitest'
import { decodeTags, escapeText } from '#ui/foundation/texts/escaping.ts'

test('a text comes back as it was written, whatever a server escapes in it', () => {
  const written = `"Let's" <go> & &#39;stay&#39;`
  expect(decodeTags(escapeText(written))).toBe(written)
  for (const [quote, apostrophe] of [
    ['&#34;', '&#39;'],
    ['&quot;', '&#x27;'],
    ['&quot;', '&apos;'],
  ] as const) {
    const sent = escapeText(written).replaceAll('&quot;', quote).replaceAll("'", apostrophe)
    expect(decodeTags(sent)).toBe(written)
  }
})
