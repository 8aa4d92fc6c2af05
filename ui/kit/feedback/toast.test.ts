// @vitest-environment happy-dom
import { nextTick } from 'vue'
import { expect, onTestFinished, test, vi } from 'vitest'
import { toast } from '#ui/kit/feedback/toast.ts'
import Toasts from '#ui/kit/feedback/Toasts.vue'
import { mount } from '#ui/testing/mount.ts'

test('a notice that is repeated while it shows comes again where it stands, and stays as long as a new one', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  mount(Toasts)
  const pass = async (time: number) => {
    await vi.advanceTimersByTimeAsync(time)
    await nextTick()
  }
  const shown = () =>
    [...document.querySelectorAll('.toast-message')].map(
      (notice) => `${notice.textContent}${notice.querySelector('.again') ? ' again' : ''}`,
    )

  toast.success('Saved')
  const state = { id: 'link', timeout: Infinity }
  toast.warning('No link', state)
  await pass(2500)
  expect(shown()).toEqual(['No link', 'Saved'])
  toast.warning('No link', state)
  for (let press = 0; press < 3; press++) toast.success('Saved')
  await pass(2500)
  expect(shown()).toEqual(['No link', 'Saved again'])

  // A notice that is fading away can't be renewed, so the next one is a notice of its own.
  await pass(600)
  toast.success('Saved')
  await pass(1000)
  expect(shown()).toEqual(['Saved', 'No link'])
})
