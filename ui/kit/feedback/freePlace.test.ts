// @vitest-environment happy-dom
import { expect, onTestFinished, test, vi } from 'vitest'
import { h } from 'vue'
import { toast } from 'vue-sonner'
import { freePlace, useFreePlace } from '#ui/kit/feedback/freePlace.ts'
import { mount } from '#ui/testing/mount.ts'

const part = (left: number, top: number, right: number, bottom = top + 32) => ({ left, top, right, bottom })
const navigation = part(0, 0, 64, 800)
const topBar = part(700, 8, 860)
const buttons = part(1100, 56, 1260)
const tools = [0, 320, 640, 960].map((left) => part(left, 0, left + 300, 140))
const filter = part(1230, 150, 1254, 174)
const rows = Array.from({ length: 14 }, (_, row) => part(1200, 190 + row * 44, 1232))
const call = { ...part(1100, 56, 1260, 800), isFirst: true }

const place = (
  width: number,
  controls: ReturnType<typeof part>[],
  former?: { top: number; right: number },
) => {
  const { top, right } = freePlace({ width: 360, height: 70 }, controls, { width, height: 800 }, former)
  return [top, right]
}

test.each([
  ['no controls', 1280, [], [16, 16]],
  ['controls below the toasts', 1280, [part(1100, 90, 1260)], [16, 16]],
  ['controls under them', 1280, [buttons], [96, 16]],
  ['tools above a table’s last filter and its rows’ menus', 1280, [...tools, filter, ...rows], [148, 88]],
  ['a control of which they reach the edge', 1280, [part(700, 50, 909), navigation], [16, 16]],
  ['the top bar beside the controls of a call', 1280, [call, topBar, navigation], [48, 188]],
  ['a call’s controls and others everywhere', 1280, [part(0, 0, 1090, 800), call], [16, 188]],
])('with %s the toasts stand in their place', (_, windowWidth, controls, expected) => {
  expect(place(windowWidth, controls)).toEqual(expected)
})

test('toasts stay where they are until they cover a control that another place leaves free', () => {
  const former = { top: 96, right: 16 }
  expect(place(1280, [], former)).toEqual([96, 16])
  expect(place(1280, [part(1100, 120, 1260)], former)).toEqual([16, 16])
})

test('toasts let rows scroll under them, and give way to what comes there by itself', async () => {
  vi.useFakeTimers()
  vi.spyOn(Element.prototype, 'checkVisibility').mockReturnValue(true)
  vi.spyOn(HTMLElement.prototype, 'offsetWidth', 'get').mockReturnValue(360)
  vi.spyOn(HTMLElement.prototype, 'offsetHeight', 'get').mockReturnValue(70)
  const box = new DOMRect(innerWidth - 100, 40, 32, 32)
  vi.spyOn(Element.prototype, 'getBoundingClientRect').mockReturnValue(box)
  onTestFinished(() => {
    vi.useRealTimers()
    vi.restoreAllMocks()
  })
  let place: ReturnType<typeof useFreePlace> | undefined
  const { root } = mount({
    setup() {
      place = useFreePlace()
      return () => h('div', { class: 'toast' })
    },
  })
  toast('Call failed')
  const list = root.appendChild(document.createElement('ul'))
  const placeBesideNewButton = async (parent: Element) => {
    parent.append(document.createElement('button'))
    await vi.advanceTimersByTimeAsync(1000)
    return place?.value
  }
  await vi.advanceTimersByTimeAsync(1000)
  list.dispatchEvent(new Event('scroll'))
  expect(await placeBesideNewButton(list)).toEqual({ top: 16, right: 16 })
  expect(await placeBesideNewButton(root)).toEqual({ top: 16, right: 108 })
})
