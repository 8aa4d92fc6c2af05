// @vitest-environment happy-dom
// Searching, choosing and clearing with the keyboard.
import { nextTick } from 'vue'
import { expect, test, vi } from 'vitest'
import AutoCompleteDropdown from '#ui/kit/fields/AutoCompleteDropdown.vue'
import { mount, press } from '#ui/testing/mount.ts'

const dropdownList = ['Support', 'Orders', 'Export'].map((name, id) => ({
  id,
  label: `Queue ${name}`,
  searchKey: name,
}))

test('the list narrows by the search key, and only a real entry can be chosen', async () => {
  const onItemSelected = vi.fn<(entry: unknown) => void>()
  const { root } = mount(AutoCompleteDropdown, { dropdownList, placeholderText: 'Queue', onItemSelected })
  const input = root.querySelector('input') as HTMLInputElement
  const shown = async () => {
    await nextTick()
    return [...root.querySelectorAll('[role="option"]')].map(({ textContent }) => textContent.trim())
  }
  const type = (text: string) => {
    input.value = text
    input.dispatchEvent(new Event('input'))
    return shown()
  }

  expect(await type('queue')).toEqual(['No results'])
  for (const key of ['ArrowDown', 'Enter']) press(input, key)
  expect(onItemSelected).not.toHaveBeenCalled()

  expect(await type('PORT')).toEqual(['Queue Support', 'Queue Export'])
  // The Enter that ends a Japanese word has chosen its characters, and no entry yet.
  press(input, 'Enter', { isComposing: true })
  expect(onItemSelected).not.toHaveBeenCalled()
  for (const key of ['ArrowUp', 'Enter']) press(input, key)
  expect(await shown()).toEqual([])
  expect(input.value).toBe('Export')

  input.focus()
  expect(await shown()).toHaveLength(3)
  // Escape closes the list. It doesn't take the choice away, nor close what is behind the list.
  expect(press(input, 'Escape').defaultPrevented).toBe(true)
  expect(await shown()).toEqual([])
  expect(input.value).toBe('Export')
  expect(press(input, 'Escape').defaultPrevented).toBe(false)

  expect(await type('Ord')).toEqual(['Queue Orders'])
  press(input, 'Escape')
  expect(await shown()).toHaveLength(3)
  expect(onItemSelected.mock.calls).toEqual([[dropdownList[2]], [null], [null]])

  await type('Orders')
  press(input, 'Enter')
  // Typing takes the choice away at once, or the field would show one name and stand for another.
  expect(await type('Sup')).toEqual(['Queue Support'])
  expect(onItemSelected.mock.calls.slice(3)).toEqual([[dropdownList[1]], [null]])
})
