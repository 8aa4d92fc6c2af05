// @vitest-environment happy-dom
// When the page's one tooltip shows, and at which element.
import { h, nextTick, ref, withDirectives } from 'vue'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import OneTooltip from '#ui/kit/tooltips/OneTooltip.vue'
import { vOneTooltip, type TooltipValue } from '#ui/kit/tooltips/vOneTooltip.ts'
import { useOneTooltip } from '#ui/kit/tooltips/useOneTooltip.ts'
import { mount } from '#ui/testing/mount.ts'

const { shouldTooltipShow, tooltipContent, tooltipPlacement } = useOneTooltip()

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const point = (element: Element, kind: 'enter' | 'leave') =>
  element.dispatchEvent(new Event(`pointer${kind}`))
const shown = () => (shouldTooltipShow.value ? tooltipContent.value : null)

function buttons(...values: TooltipValue[]) {
  const first = ref(values[0])
  const isThere = ref(true)
  const { root } = mount(() =>
    isThere.value
      ? values.map((value, index) =>
          withDirectives(h('button'), [
            [vOneTooltip, index === 0 ? first.value : value, '', { bottom: true }],
          ]),
        )
      : [],
  )
  return { elements: [...root.querySelectorAll('button')], first, isThere }
}

test('it shows after the pointer has rested, and keeps its text until the next time', async () => {
  const { elements, first, isThere } = buttons('Mute')
  const [button] = elements
  point(button!, 'enter')
  vi.advanceTimersByTime(299)
  expect(shown()).toBeNull()
  vi.advanceTimersByTime(1)
  expect([shown(), tooltipPlacement.value]).toEqual(['Mute', 'bottom'])
  first.value = 'Unmute'
  await nextTick()
  expect(shown()).toBe('Mute')
  point(button!, 'leave')
  expect(shown()).toBeNull()
  point(button!, 'enter')
  vi.advanceTimersByTime(300)
  expect(shown()).toBe('Unmute')
  isThere.value = false
  await nextTick()
  expect(shown()).toBeNull()
})

test('a button that comes under a resting pointer explains itself once that moves', () => {
  const [button] = buttons('Hold').elements
  const at = { clientX: 40, clientY: 20 }
  document.dispatchEvent(new PointerEvent('pointerdown', at))
  button!.dispatchEvent(new PointerEvent('pointerenter', at))
  vi.advanceTimersByTime(1000)
  expect(shown()).toBeNull()
  button!.dispatchEvent(new PointerEvent('pointermove', { ...at, clientX: 41 }))
  vi.advanceTimersByTime(1000)
  expect(shown()).toBe('Hold')
})

test('moving quickly over several elements shows the last one only', () => {
  const { elements } = buttons('One', 'Two', 'Three')
  for (const element of elements) {
    point(element, 'enter')
    vi.advanceTimersByTime(100)
    if (element !== elements.at(-1)) point(element, 'leave')
  }
  vi.advanceTimersByTime(1000)
  expect(shown()).toBe('Three')
})

test.each<[TooltipValue]>([[''], [null], [{}], [{ content: 'Text', disabled: true }]])(
  'with %o there is nothing to show',
  (value) => {
    point(buttons(value).elements[0]!, 'enter')
    vi.advanceTimersByTime(1000)
    expect(shown()).toBeNull()
  },
)

test('a page has one tooltip', () => {
  mount(OneTooltip)
  expect(() => mount(OneTooltip)).toThrow('OneTooltip can only be used once per application.')
})
