// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { toast } from '#ui/kit/feedback/toast.ts'
import { mount, press } from '#ui/testing/mount.ts'
import ComposerFrame from '#ui/widgets/conversation/ComposerFrame.vue'

test.each([
  { pasted: '12345', isTold: false },
  { pasted: '123456', isTold: true },
])('whoever pastes "$pasted" in place of a word is told that it is cut: $isTold', ({ pasted, isTold }) => {
  vi.stubGlobal('CSS', { supports: () => true })
  const tell = vi.spyOn(toast, 'warning').mockClear().mockReturnValue('')
  const { root } = mount(ComposerFrame, {
    modelValue: 'Dear you',
    to: 'Vera',
    placeholder: '',
    maxLength: 10,
  })
  const field = root.querySelector('textarea')!
  field.setSelectionRange(5, 8)
  const clipboardData = { getData: () => pasted }
  field.dispatchEvent(Object.assign(new Event('paste'), { clipboardData }))
  expect(tell.mock.calls.length > 0).toBe(isTold)
})

test('an Enter that is still held from before sends nothing', () => {
  vi.stubGlobal('CSS', { supports: () => true })
  const onEnter = vi.fn()
  const { root } = mount(ComposerFrame, {
    modelValue: 'Half a sentence',
    to: 'Vera',
    placeholder: '',
    enterSends: true,
    onEnter,
  })
  const field = root.querySelector('textarea')!
  expect(press(field, 'Enter', { repeat: true }).defaultPrevented).toBe(true)
  expect(onEnter).not.toHaveBeenCalled()
  press(field, 'Enter')
  expect(onEnter).toHaveBeenCalledOnce()
})
