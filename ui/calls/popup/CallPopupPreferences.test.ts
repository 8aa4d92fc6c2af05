// @vitest-environment happy-dom
// When the pop-up's form saves, and what.
import '#ui/testing/store.ts'
import { expect, onTestFinished, test, vi } from 'vitest'
import CallAnswered from '#ui/calls/popup/CallAnswered.vue'
import { session } from '#ui/state/session/session.ts'
import { mount } from '#ui/testing/mount.ts'

test('a switch saves at once; an address after a pause, trimmed, also when the form or the link has gone', () => {
  session.currentUserId = 'nora'
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const saved = () => localStorage.getItem('preferences-call-popup-call-answered-nora')
  const { root, unmount } = mount(CallAnswered)
  const type = (value: string) =>
    Object.assign(root.querySelector('input')!, { value }).dispatchEvent(new Event('input'))

  type('https://a')
  root.querySelectorAll<HTMLElement>('[role=checkbox]')[1]?.click()
  expect(saved()).toBe(
    '{"url":"https://a","popupType":0,"ergEnabled":false,"enabledForInbound":true,"enabledForOutbound":false}',
  )
  vi.advanceTimersByTime(900)
  type(' https://b ')
  unmount()
  vi.advanceTimersByTime(900)
  expect(saved()).toContain('"https://a"')
  vi.advanceTimersByTime(100)
  expect(saved()).toContain('"https://b"')

  const interrupted = mount(CallAnswered)
  const field = interrupted.root.querySelector('input')!
  Object.assign(field, { value: 'https://c' }).dispatchEvent(new Event('input'))
  session.currentUserId = ''
  interrupted.unmount()
  vi.advanceTimersByTime(2000)
  expect(saved()).toContain('"https://b"')
  session.currentUserId = 'nora'
  mount(CallAnswered)
  expect(saved()).toContain('"https://c"')
})
