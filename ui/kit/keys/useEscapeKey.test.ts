// @vitest-environment happy-dom
// Which subscribers hear a press of Escape, and in which order.
import { effectScope, ref } from 'vue'
import { expect, onTestFinished, test } from 'vitest'
import { useEscapeKey, type EscapeOptions } from '#ui/kit/keys/useEscapeKey.ts'
import { press } from '#ui/testing/mount.ts'

function subscribers() {
  const heard: string[] = []
  const scope = effectScope()
  onTestFinished(() => scope.stop())
  const subscribe = (name: string, options?: EscapeOptions) =>
    scope.run(() => useEscapeKey(() => heard.push(name), options))!
  const escape = (init?: KeyboardEventInit) => {
    heard.length = 0
    press(document.body, 'Escape', init)
    return heard.join()
  }
  return { subscribe, escape, scope }
}

test('one press goes from the newest subscriber to the first that claims it', () => {
  const { subscribe, escape } = subscribers()
  const isOpen = ref(false)
  subscribe('page')
  const dialog = subscribe('dialog', { intercept: true, active: isOpen })
  subscribe('menu')
  subscribe('never', { active: () => false, intercept: true })
  expect(escape()).toBe('menu,page')
  isOpen.value = true
  expect(escape()).toBe('menu,dialog')
  dialog.bumpToEnd()
  expect(escape()).toBe('dialog')
  expect(escape({ repeat: true })).toBe('')
  expect(press(document.body, 'Enter').defaultPrevented).toBe(false)
})

test('who is gone hears nothing more, even when it goes during the press', () => {
  const { subscribe, escape, scope } = subscribers()
  const older = subscribe('older')
  scope.run(() => useEscapeKey(() => older.unsubscribe()))
  expect(escape()).toBe('')
  older.bumpToEnd()
  expect(escape()).toBe('')
  subscribe('component')
  scope.stop()
  expect(escape()).toBe('')
})
