// @vitest-environment happy-dom
// What the search box tells its owner, and when.
import { nextTick, reactive } from 'vue'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import SearchBox from '#ui/kit/fields/SearchBox.vue'
import { mount, press } from '#ui/testing/mount.ts'

const heard: string[] = []
beforeEach(() => {
  heard.length = 0
})

function searchBox(given: Record<string, unknown> = {}) {
  const props = reactive<Record<string, unknown>>({
    'onUpdate:filter': (text: string) => heard.push(`filter:${text}`),
    onInputChanged: (text: string) => heard.push(`typed:${text}`),
    ...given,
  })
  const input = mount(SearchBox, props).root.querySelector('input')!
  const type = async (text: string) => {
    input.value = text
    input.dispatchEvent(new Event('input', { bubbles: true }))
    await nextTick()
  }
  return { props, input, type }
}

test('typed text is reported without the blanks around it', async () => {
  const { type } = searchBox()
  await type(' nora ')
  expect(heard).toEqual(['typed:nora', 'filter:nora'])
})

test('with a pause only the last of quick changes is reported', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const { type } = searchBox({ useDebounce: true, debounceDelay: 100 })
  for (const text of ['n', 'no', 'nor']) {
    await type(text)
    vi.advanceTimersByTime(60)
  }
  expect(heard).toEqual([])
  vi.advanceTimersByTime(100)
  expect(heard).toEqual(['typed:nor', 'filter:nor'])
})

test('the echo of a report never overwrites what was typed since, another filter does', async () => {
  const { props, input, type } = searchBox()
  await type('no')
  await type('nor')
  heard.length = 0
  props.filter = 'nor'
  await nextTick()
  expect([input.value, heard]).toEqual(['nor', []])
  props.filter = 'marta'
  await nextTick()
  await nextTick()
  expect([input.value, heard]).toEqual(['marta', ['filter:marta']])
})

test('Escape clears a text and goes no further; in an empty box it is for others', async () => {
  const { input, type } = searchBox()
  const outside = vi.fn()
  window.addEventListener('keydown', outside)
  onTestFinished(() => window.removeEventListener('keydown', outside))
  await type('nora')
  heard.length = 0
  expect(press(input, 'Escape').defaultPrevented).toBe(true)
  expect(heard).toEqual(['filter:'])
  expect(outside).not.toHaveBeenCalled()
  await nextTick()
  press(input, 'Escape')
  expect(outside).toHaveBeenCalledOnce()
})

test.each([
  ['{"extension":"204","name":"Nora"}', '204'],
  ['{"name":"Nora"}', ''],
  ['any text', 'before'],
])('dropping %s leaves "%s"', async (data, text) => {
  const { input } = searchBox({ filter: 'before', useDebounce: true })
  const drop = Object.assign(new Event('drop', { cancelable: true }), {
    dataTransfer: { getData: () => data },
  })
  input.dispatchEvent(drop)
  await nextTick()
  expect(input.value).toBe(text)
  expect(heard).toEqual(text === 'before' ? [] : [`filter:${text}`])
})
