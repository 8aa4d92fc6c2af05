// @vitest-environment happy-dom
// Which subscriber hears a press of Escape.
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

test('one press closes what was opened last, whatever was made last', () => {
  const { subscribe, escape } = subscribers()
  const [isSearchOpen, isDialogOpen] = [ref(false), ref(false)]
  subscribe('page')
  subscribe('search', { active: isSearchOpen })
  subscribe('dialog', { active: () => isDialogOpen.value })
  expect(escape()).toBe('page')
  isDialogOpen.value = true
  isSearchOpen.value = true
  expect(escape()).toBe('search')
  isSearchOpen.value = false
  expect(escape()).toBe('dialog')
  subscribe('drawer')
  expect(escape()).toBe('drawer')
  expect(escape({ repeat: true })).toBe('')
  expect(press(document.body, 'Enter').defaultPrevented).toBe(false)
})

test('who is gone hears nothing more, nor comes back by opening', () => {
  const { subscribe, escape, scope } = subscribers()
  const isOpen = ref(false)
  const leave = subscribe('panel', { active: isOpen })
  leave()
  isOpen.value = true
  expect(escape()).toBe('')
  subscribe('component')
  scope.stop()
  expect(escape()).toBe('')
})
