// @vitest-environment happy-dom
// A button that its own press disables.
import { h, nextTick, ref } from 'vue'
import { expect, test, vi } from 'vitest'
import CallButton from '#ui/kit/buttons/CallButton.vue'
import IconButton from '#ui/kit/buttons/IconButton.vue'
import TextButton from '#ui/kit/buttons/TextButton.vue'
import { mount } from '#ui/testing/mount.ts'

test.each([
  ["call's icon", (given: object) => h(CallButton, { icon: 'play', label: 'Resume', ...given })],
  ['icon', (given: object) => h(IconButton, { label: 'Next', ...given })],
  ['text', (given: object) => h(TextButton, given, () => 'Next')],
])('with an %s it keeps the focus and does nothing more', async (_kind, draw) => {
  const isLast = ref(false)
  const goOn = vi.fn(() => (isLast.value = true))
  const button = mount(() => draw({ disabled: isLast.value, onClick: goOn })).root.querySelector('button')!
  button.focus()
  button.click()
  await nextTick()
  button.click()
  expect([goOn.mock.calls.length, button.getAttribute('aria-disabled'), button.disabled]).toEqual([
    1,
    'true',
    false,
  ])
})
