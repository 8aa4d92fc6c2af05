// @vitest-environment happy-dom
// Who gets the focus back when what had it has gone.
import { expect, test } from 'vitest'
import { h, withDirectives } from 'vue'
import { rememberFocus, returnFocus, vReturnFocus } from '#ui/kit/keys/focusReturn.ts'
import { mount } from '#ui/testing/mount.ts'

test('a dialog that a menu has opened leads back to the menu’s button, or to the part that keeps its focus', () => {
  document.body.innerHTML = `
    <section data-keeps-focus tabindex="-1"><button id="opener"></button></section>
    <div id="menu"><button id="item"></button></div>
    <div id="dialog"></div>`
  const [opener, menu, item, dialog] = ['opener', 'menu', 'item', 'dialog'].map((id) =>
    document.getElementById(id)!,
  ) as [HTMLElement, HTMLElement, HTMLElement, HTMLElement]
  rememberFocus(menu, opener)
  rememberFocus(dialog, item)
  menu.remove()
  returnFocus(dialog)
  expect(document.activeElement).toBe(opener)
  opener.remove()
  returnFocus(dialog)
  expect(document.activeElement?.tagName).toBe('SECTION')
})

test('a dialog whose screen has changed behind it leads to the new one', () => {
  document.body.innerHTML = '<section id="former"><button></button></section><div id="dialog"></div>'
  const [former, dialog] = ['former', 'dialog'].map((id) => document.getElementById(id)!)
  rememberFocus(dialog!, former!.firstElementChild)
  former!.outerHTML = '<section id="next" data-keeps-focus="screen" tabindex="-1"></section>'
  returnFocus(dialog!)
  expect(document.activeElement?.id).toBe('next')
})

test('a notice that is closed leads back to where the user came from', () => {
  document.body.innerHTML = '<input />'
  const field = document.querySelector('input')!
  const { root, unmount } = mount(() => withDirectives(h('div', h('button')), [[vReturnFocus]]))
  field.focus()
  root.querySelector('button')!.focus()
  unmount()
  expect(document.activeElement).toBe(field)
})
