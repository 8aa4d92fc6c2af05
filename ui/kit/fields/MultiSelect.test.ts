// @vitest-environment happy-dom
// Choosing one from a searched list with the keys.
import { expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import MultiSelect from '#ui/kit/fields/MultiSelect.vue'
import { mount, press } from '#ui/testing/mount.ts'

const options = ['Oslo', 'Tromsø', 'Bodø', 'Malmö'].map((label) => ({
  value: label,
  label,
  disabled: label === 'Bodø',
}))

test.each([
  ['', ['ArrowDown', 'Enter'], ['Tromsø']],
  ['', ['ArrowDown', 'ArrowDown', 'Enter'], ['Malmö']],
  ['', ['ArrowUp', 'ArrowUp', 'ArrowUp', 'Enter'], ['Oslo']],
  ['', ['Enter'], []],
  ['MO ', ['Enter'], ['Malmö']],
  ['bodo', ['Enter', 'Escape'], []],
  ['oslo', ['Escape', 'Enter'], []],
])('after typing "%s", %j chooses %j', async (typed, keys, expected) => {
  const chosen = vi.fn()
  const { root } = mount(MultiSelect, { options, modelValue: 'Tromsø', 'onUpdate:modelValue': chosen })
  const input = root.querySelector('input')!
  if (typed) Object.assign(input, { value: typed }).dispatchEvent(new Event('input'))
  for (const key of keys) {
    await nextTick()
    press(input, key)
  }
  await nextTick()
  expect(chosen.mock.calls.flat()).toEqual(expected)
  // The field shows the former value, since only its owner changes that.
  expect([input.value, input.getAttribute('aria-expanded')]).toEqual(['Tromsø', 'false'])
})
