// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { mount, untilClickable } from '#ui/testing/mount.ts'
import { LinkedText } from '#ui/widgets/text/LinkedText.ts'
import { MarkedText } from '#ui/widgets/text/MarkedText.ts'

test.each([
  ['megabytes', 'word http://a.example '.repeat(100_000), 30_000],
  ['thousands of lines', 'a\n'.repeat(9000), 1100],
])('of a text of %s a part is drawn, and more of it for whoever asks', async (_, text, most) => {
  const { root } = mount(LinkedText, { text })
  const drawn = () => root.textContent.length
  expect(drawn()).toBeLessThan(most)
  const before = drawn()
  await untilClickable()
  root.querySelector('button')?.click()
  await vi.waitFor(() => expect(drawn()).toBeGreaterThan(1.9 * before))
})

test('a text as long as one can be typed here is drawn whole, its emoticons as emoji', () => {
  const text = ':) '.repeat(5000)
  const { root } = mount(LinkedText, { text, emojis: true })
  expect(root.textContent).toBe('🙂 '.repeat(5000))
})

test('a script without blanks has a break for the browser now and then, and a long word of others has none', () => {
  for (const [letter, breaks] of [
    ['\u0e01\u0e34', 3],
    ['x', 0],
  ] as const) {
    const text = letter.repeat(2000 / letter.length)
    const { root } = mount(MarkedText, { text })
    expect([root.textContent, root.querySelectorAll('wbr').length]).toEqual([text, breaks])
  }
})

test('thousands of accents on one letter lie over nothing else', () => {
  const { root } = mount(LinkedText, { text: `a${'\u0301'.repeat(5000)}b` })
  expect(root.textContent).toBe(`a${'\u0301'.repeat(8)}b`)
})
