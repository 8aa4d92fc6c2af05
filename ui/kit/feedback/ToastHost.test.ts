// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import ToastHost from '#ui/kit/feedback/ToastHost.vue'
import { mount } from '#ui/testing/mount.ts'

const loaded = vi.fn<() => void>()
vi.mock('#ui/kit/feedback/Toasts.vue', () => {
  loaded()
  return { default: {} }
})

test('what shows toasts is there before the first one, which may tell that nothing can be loaded', async () => {
  mount(ToastHost)
  await vi.waitFor(() => expect(loaded).toHaveBeenCalled())
})
