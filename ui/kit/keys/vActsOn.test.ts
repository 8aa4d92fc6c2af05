// @vitest-environment happy-dom
// Buttons in a column: what a press does that was meant for one which has just gone.
import { afterEach, beforeEach, expect, test, vi, type MockInstance } from 'vitest'
import { h, nextTick, ref, shallowRef, withDirectives } from 'vue'
import { expectEnd, useSettledKeys, vActsOn } from '#ui/kit/keys/vActsOn.ts'
import { mount } from '#ui/testing/mount.ts'

const ROW = 20
const things = shallowRef<string[]>([])
let pressed: string[]
let boxes: MockInstance<() => DOMRect>

const List = () =>
  things.value.map((thing) =>
    withDirectives(h('button', { key: thing, onClick: () => pressed.push(thing) }, thing), [
      [vActsOn, thing],
    ]),
  )

const buttons = () => [...document.querySelectorAll('button')]

/** With the mouse, in the row of that number; a key has no place. */
function click(row: number, detail = 1, clientX = 5): void {
  const place = { clientX, clientY: row * ROW + 5 }
  buttons()[row]?.dispatchEvent(new MouseEvent('click', { bubbles: true, detail, ...place }))
}

async function show(...shown: string[]): Promise<void> {
  things.value = shown
  await nextTick()
}

beforeEach(() => {
  vi.useFakeTimers()
  boxes = vi.spyOn(Element.prototype, 'getBoundingClientRect').mockImplementation(function (this: Element) {
    return new DOMRect(0, buttons().indexOf(this as HTMLButtonElement) * ROW, 100, ROW)
  })
  pressed = []
  things.value = []
  mount(List)
})
afterEach(async () => {
  await show()
  vi.advanceTimersByTime(5000)
  expect(vi.getTimerCount()).toBe(0)
  vi.useRealTimers()
  vi.restoreAllMocks()
})

test('a button that slides under the hand takes no press for about a second, but a key at once', async () => {
  await show('a', 'b', 'c')
  vi.advanceTimersByTime(5000)
  await show('b', 'c')
  for (const ms of [0, 400, 400]) {
    vi.advanceTimersByTime(ms)
    click(0)
  }
  expect(pressed).toEqual([])
  click(0, 0)
  vi.advanceTimersByTime(800)
  click(1)
  expect(pressed).toEqual(['b', 'c'])
})

test('Enter lets nobody press what had slid there before, but what it has brought itself', async () => {
  const press = async () => {
    document.body.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }))
    await vi.advanceTimersByTimeAsync(1)
    click(0)
  }
  await show('a', 'b', 'c')
  vi.advanceTimersByTime(5000)
  await show('b', 'c')
  await press()
  expect(pressed).toEqual([])
  document.body.addEventListener('keydown', () => void show('c'), { once: true })
  await press()
  expect(pressed).toEqual(['c'])
})

test('what comes where nothing was takes a press at once, and so does what the user has asked for', async () => {
  await show('a')
  vi.advanceTimersByTime(5000)
  await show('a', 'b')
  click(1)
  buttons()[1]?.addEventListener('click', () => void show('b'))
  click(1)
  await vi.advanceTimersByTimeAsync(1)
  click(0)
  expect(pressed).toEqual(['b', 'b', 'b'])
})

test('after the user has ended one thing the next obeys at once, but not the same press once more', async () => {
  await show('a', 'b')
  vi.advanceTimersByTime(5000)
  buttons()[0]?.addEventListener('click', () => expectEnd('a'))
  // The whole row is the thing's, and its button lies in the left half.
  boxes.mockReturnValueOnce(new DOMRect(0, 0, 50, ROW))
  click(0)
  await vi.advanceTimersByTimeAsync(300)
  await show('b')
  click(0)
  click(0, 1, 60)
  expect(pressed).toEqual(['a', 'b'])
})

test('a thing that the user could not end, as by a refused transfer, is guarded like any other', async () => {
  await show('a', 'b')
  expectEnd('a')
  vi.advanceTimersByTime(20_000)
  await show('b')
  click(0)
  expect(pressed).toEqual([])
})

test('a page on which nothing changes is not laid out again and again to see where things are', async () => {
  await show('a', 'b')
  vi.advanceTimersByTime(1000)
  boxes.mockClear()
  vi.advanceTimersByTime(5000)
  expect(boxes).not.toHaveBeenCalled()
  await show('b')
  click(0)
  expect(pressed).toEqual([])
})

test('the rows that a list has drawn beyond its view are in nobody’s way', async () => {
  const row = () => withDirectives(h('i'), [[vActsOn, 'beyond']])
  const { root, unmount } = mount(() => h('div', { style: 'overflow: auto' }, row()))
  const list = root.querySelector('div')!
  Object.defineProperty(list, 'scrollHeight', { value: 2 * ROW })
  boxes.mockImplementation(function (this: Element) {
    return new DOMRect(0, this === list ? -ROW : 0, 100, ROW)
  })
  await show('a')
  vi.advanceTimersByTime(5000)
  click(0)
  unmount()
  expect(pressed).toEqual(['a'])
})

test('the rest of a number goes to no other thing, before a pause', () => {
  const thing = ref<string | undefined>('a')
  const keys = useSettledKeys(() => thing.value)
  const taken = [keys.takesNextInRow()]
  thing.value = 'b'
  for (const ms of [100, 1000, 1000, 2000]) {
    vi.advanceTimersByTime(ms)
    taken.push(keys.takesNextInRow())
  }
  expect(taken).toEqual([true, false, false, false, true])
})
