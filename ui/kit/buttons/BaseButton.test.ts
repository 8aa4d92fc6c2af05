// @vitest-environment happy-dom
// How often a button acts, and when it doesn't.
import { expect, onTestFinished, test, vi } from 'vitest'
import BaseButton from '#ui/kit/buttons/BaseButton.vue'
import { mount, press } from '#ui/testing/mount.ts'

function button(props: Record<string, unknown> = {}) {
  const [onButtonClicked, onClick] = [vi.fn(), vi.fn()]
  const element = mount(BaseButton, { onButtonClicked, onClick, ...props }, 'Save').root.querySelector(
    'button',
  )!
  return { element, onButtonClicked, onClick }
}

test('a press of Enter or Space acts once, when the key goes down, and reaches no shortcut', () => {
  const { element, onButtonClicked } = button()
  const shortcut = vi.fn()
  window.addEventListener('keydown', shortcut)
  onTestFinished(() => window.removeEventListener('keydown', shortcut))
  for (const key of ['Enter', ' ']) {
    onButtonClicked.mockClear()
    expect(press(element, key).defaultPrevented).toBe(true)
    press(element, key, { repeat: true })
    expect(onButtonClicked).toHaveBeenCalledOnce()
  }
  expect(shortcut).not.toHaveBeenCalled()
})

test.each([{ disabled: true }, { loading: true }])(
  'with %o it raises nothing and submits nothing',
  (state) => {
    const submit = vi.fn((event: Event) => event.preventDefault())
    const { element, onButtonClicked, onClick } = button({ type: 'submit', ...state })
    const form = document.createElement('form')
    form.addEventListener('submit', submit)
    element.replaceWith(form)
    form.append(element)
    element.click()
    press(element, 'Enter')
    expect(onButtonClicked).not.toHaveBeenCalled()
    expect(submit).not.toHaveBeenCalled()
    expect(onClick).toHaveBeenCalled()
    expect(element.tabIndex).toBe(0)
  },
)
