// @vitest-environment happy-dom
// What opening one context menu does to the one that is open.
import { expect, test, vi } from 'vitest'
import { hideAllMenus } from '#ui/kit/menus/menus.ts'
import {
  loadDataAndOpenContactContextMenu,
  loadDataAndOpenSmsConversationContextMenu,
} from '#ui/widgets/contextMenu/loaders.ts'
import { contextmenu, shownMenu } from '#ui/widgets/contextMenu/slots.ts'

const click = () => new MouseEvent('click', { clientX: 10, clientY: 10 })

test("a conversation's menu takes the place of another's, and closes when it is asked for again", () => {
  const shown = ['a', 'b', 'b', 'b'].map((id) => {
    loadDataAndOpenSmsConversationContextMenu(click(), id)
    return contextmenu.smsConversationContextMenuData
  })
  expect(shown).toEqual(['a', 'b', undefined, 'b'])
})

test('the opener of a contact menu hears of its closing, but not of its replacement', () => {
  const [replaced, closed] = [vi.fn(), vi.fn()]
  loadDataAndOpenContactContextMenu(click(), { id: 1 }, replaced)
  loadDataAndOpenContactContextMenu(click(), { id: 2 }, closed)
  expect(contextmenu.contactContextMenuData).toEqual({ id: 2 })
  hideAllMenus()
  expect([replaced.mock.calls.length, closed.mock.calls.length, shownMenu.value]).toEqual([0, 1, undefined])
})
