// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { mount, untilClickable } from '#ui/testing/mount.ts'
import { LinkedText } from '#ui/widgets/text/LinkedText.ts'

test('of a text of megabytes a part is drawn, and more of it for whoever asks', async () => {
  const { root } = mount(LinkedText, { text: 'word http://a.example '.repeat(100_000) })
  const drawn = () => root.textContent.length
  expect(drawn()).toBeLessThan(30_000)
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
