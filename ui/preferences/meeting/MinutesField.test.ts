// @vitest-environment happy-dom
// What typing and the arrows make of the minutes.
import '#ui/testing/store.ts'
import { expect, test } from 'vitest'
import { h, nextTick, ref } from 'vue'
import MinutesField from '#ui/preferences/meeting/MinutesField.vue'
import { mount, press } from '#ui/testing/mount.ts'

test('the field shows what is stored, also where that does not change', async () => {
  const minutes = ref(1)
  const store = (value: number) => (minutes.value = value)
  const { root } = mount(() =>
    h(MinutesField, {
      label: 'Minutes',
      disabled: false,
      modelValue: minutes.value,
      'onUpdate:modelValue': store,
    }),
  )
  const field = root.querySelector('input')!
  const type = (value: string) => () => Object.assign(field, { value }).dispatchEvent(new Event('input'))
  const key = (name: string) => () => press(field, name)

  for (const [act, expected] of [
    [type(''), 1],
    [key('ArrowDown'), 1],
    [type('1a5'), 15],
    [key('ArrowUp'), 16],
    [type('150'), 99],
    [type('999'), 99],
    [key('ArrowUp'), 99],
    [type('0'), 1],
  ] as const) {
    act()
    await nextTick()
    expect([minutes.value, field.value]).toEqual([expected, String(expected)])
  }
})
