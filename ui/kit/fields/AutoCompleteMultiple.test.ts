// @vitest-environment happy-dom
// What becomes a chip, and what stays to be corrected.
import { nextTick, reactive } from 'vue'
import { expect, test } from 'vitest'
import AutoCompleteMultiple from '#ui/kit/fields/AutoCompleteMultiple.vue'
import { mount, press } from '#ui/testing/mount.ts'

function addressField(modelValue: string[] = []) {
  const props = reactive({
    label: 'To',
    modelValue,
    text: '',
    'onUpdate:modelValue': (entries: string[]) => (props.modelValue = entries),
    'onUpdate:text': (text: string) => (props.text = text),
  })
  const input = mount(AutoCompleteMultiple, props).root.querySelector('input')!
  /** Returns whether the key also did what it does in any other field. */
  const typeAndPress = async (text: string, key: string) => {
    props.text = text
    await nextTick()
    return !press(input, key).defaultPrevented
  }
  const paste = (text: string) => {
    const clipboardData = { getData: () => text }
    input.dispatchEvent(Object.assign(new Event('paste', { cancelable: true }), { clipboardData }))
  }
  const chips = () => input.parentElement!.querySelectorAll('.filter-chip').length
  return { props, typeAndPress, paste, chips }
}

test('a complete address becomes a chip, anything else stays, and Tab leaves only an empty field', async () => {
  const { props, typeAndPress } = addressField(['Ann@b.example'])
  expect(await typeAndPress('bob@b.example', ',')).toBe(false)
  expect(await typeAndPress('Cy Lee <cy@b.example>', 'Tab')).toBe(false)
  expect(await typeAndPress('ANN@b.example', 'Enter')).toBe(false)
  expect(props).toMatchObject({ modelValue: ['Ann@b.example', 'bob@b.example', 'cy@b.example'], text: '' })
  expect(await typeAndPress('', 'Tab')).toBe(true)
  expect(await typeAndPress('nobody', ',')).toBe(true)
  expect(props.text).toBe('nobody')
  await typeAndPress('', 'Backspace')
  expect(props.modelValue).toHaveLength(2)
})

test('a pasted list is cut at commas, semicolons and lines, and each piece checked', () => {
  const { props, paste } = addressField()
  paste('a@b.example; b@b.example,\nnobody\nC <c@b.example>\n')
  expect(props).toMatchObject({ modelValue: ['a@b.example', 'b@b.example', 'c@b.example'], text: 'nobody' })
})

test('of thousands of addresses the last hundred are drawn, and all are kept', async () => {
  const { props, paste, chips } = addressField(['ann@b.example'])
  paste(Array.from({ length: 5000 }, (_, at) => `reader${at}@b.example`).join(','))
  await nextTick()
  expect([props.modelValue.length, chips()]).toEqual([5001, 100])
})
