// @vitest-environment happy-dom
// The Tab key stays in a dialog, and so does the focus of whoever clicks twice.
import { h, nextTick, ref } from 'vue'
import { expect, test, vi } from 'vitest'
import BaseDialog from '#ui/kit/dialogs/BaseDialog.vue'
import { guardDoubleClicks } from '#ui/kit/keys/doubleClick.ts'
import { answerRowKey } from '#ui/kit/lists/rowKeys.ts'
import { mount } from '#ui/testing/mount.ts'

test('from a long list at its end, Tab goes to the first control', async () => {
  const row = (id: string) => h('div', { onKeydown: answerRowKey }, h('button', { id }))
  mount(() =>
    h(BaseDialog, { modelValue: true, autoFocus: false }, () => [
      h('input', { id: 'search' }),
      h('div', { class: 'virtual-rows' }, [row('first'), row('last')]),
    ]),
  )
  await nextTick()
  const first = document.getElementById('first')!
  first.focus()
  first.dispatchEvent(new KeyboardEvent('keydown', { key: 'Tab', bubbles: true }))
  expect(document.activeElement?.id).toBe('search')
})

test('from the chosen one of several radio buttons at its start, Tab goes back to the last control', async () => {
  mount(() =>
    h(BaseDialog, { modelValue: true, autoFocus: false }, () => [
      h('input', { type: 'radio', name: 'browser' }),
      h('input', { type: 'radio', name: 'browser', id: 'chosen', checked: true }),
      h('button', { id: 'done' }),
    ]),
  )
  await nextTick()
  const chosen = document.getElementById('chosen')!
  chosen.focus()
  chosen.dispatchEvent(new KeyboardEvent('keydown', { key: 'Tab', shiftKey: true, bubbles: true }))
  expect(document.activeElement?.id).toBe('done')
})

test('neither the second press of a double click on what has opened it nor one that it has come under closes a dialog', async () => {
  guardDoubleClicks()
  const close = vi.fn<() => void>()
  const { root } = mount(() => [
    h('button'),
    h(BaseDialog, { modelValue: true, 'onUpdate:modelValue': close }, () => h('button')),
  ])
  await nextTick()
  const press = (target: Element | null, detail: number) =>
    target?.dispatchEvent(new MouseEvent('mousedown', { detail, bubbles: true, cancelable: true }))
  const backdrop = document.querySelector<HTMLElement>('.base-dialog-backdrop')
  press(backdrop, 1)
  expect(close).not.toHaveBeenCalled()
  await vi.waitUntil(() => !backdrop?.dataset.settling)
  press(root.querySelector('button'), 1)
  press(backdrop, 2)
  expect(close).not.toHaveBeenCalled()
  press(backdrop, 1)
  expect(close).toHaveBeenCalledOnce()
})

test('the keyboard goes on where the dialog was opened, though a field in it has given up the focus', async () => {
  const isOpen = ref(false)
  const { root } = mount(() => [
    h('textarea'),
    h(BaseDialog, { modelValue: isOpen.value }, () => h('input', { id: 'queue' })),
  ])
  const field = root.querySelector('textarea')!
  field.focus()
  isOpen.value = true
  await vi.waitUntil(() => document.activeElement?.id === 'queue')
  document.getElementById('queue')!.blur()
  isOpen.value = false
  await nextTick()
  expect(document.activeElement).toBe(field)
})
