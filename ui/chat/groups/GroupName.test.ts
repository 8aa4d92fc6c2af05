// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { nextTick, reactive } from 'vue'
import GroupName from '#ui/chat/groups/GroupName.vue'
import { mount, press } from '#ui/testing/mount.ts'

type Step = (field: HTMLInputElement, props: { name: string }) => unknown

test.for<[string, string, Step, string[], string]>([
  ['a name goes once, as typed', ' Deals ', (field) => press(field, 'Enter'), [' Deals '], ' Deals '],
  ['blanks are no name', '  ', (field) => press(field, 'Enter'), [], 'Sales'],
  ['Escape sends nothing', 'Deals', (field) => press(field, 'Escape'), [], 'Sales'],
  ["somebody else's name drops the edit", 'Dea', (_, props) => (props.name = 'Orders'), [], 'Orders'],
])('%s', async ([, typed, step, sent, shown]) => {
  const props = reactive({ name: 'Sales', editable: true, onRename: vi.fn<(name: string) => void>() })
  const field = mount(GroupName, props).root.querySelector('input')!
  field.focus()
  Object.assign(field, { value: typed }).dispatchEvent(new Event('input'))
  await nextTick()
  step(field, props)
  await nextTick()
  field.dispatchEvent(new Event('blur'))
  await nextTick()
  expect([props.onRename.mock.calls.flat(), field.value]).toEqual([sent, shown])
})
