// @vitest-environment happy-dom
// Who gets the letters that were not typed in the sign-in form.
import { expect, onTestFinished, test, vi } from 'vitest'
import { enterEarlyKeys } from '#ui/login/earlyKeys.ts'
import { pauseInTyping } from '#ui/login/pauseInTyping.ts'

const PAGES_SCRIPT = '#ui/public/early-keys.js'

const press = (...keys: string[]) =>
  keys.forEach((key) => document.body.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true })))

test('what is typed while the page loads goes into the fields of the form, and nothing later does', async () => {
  const insertText = (_command: string, _ui?: boolean, text = '') =>
    Boolean(((document.activeElement as HTMLInputElement).value += text))
  Object.assign(document, { execCommand: insertText })
  await import(/* @vite-ignore */ PAGES_SCRIPT)
  press('n', 'o', 'x', 'Backspace', 'Shift', 'r', 'Tab', 'l')
  const fields = [0, 1].map(() => document.body.appendChild(document.createElement('input')))
  fields[0]?.focus()
  enterEarlyKeys(fields)
  expect(fields.map(({ value }) => value)).toEqual(['nor', 'l'])
  press('x')
  enterEarlyKeys(fields)
  expect([document.activeElement, fields[1]?.value]).toEqual([fields[1], 'l'])
})

test('the rest of a sentence that a lost session has interrupted is waited for', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  let hasPaused = false
  press('a')
  void pauseInTyping().then(() => (hasPaused = true))
  await vi.advanceTimersByTimeAsync(900)
  press('b')
  await vi.advanceTimersByTimeAsync(900)
  expect(hasPaused).toBe(false)
  await vi.advanceTimersByTimeAsync(200)
  expect(hasPaused).toBe(true)
})
