// What each context menu offers for the item in its slot. A new menu is a line here.
import { avatarEntries, contactEntries, nameOf } from '#ui/contacts/menus/contactEntries.ts'
import type { MenuEntry } from '#ui/widgets/contextMenu/entries.ts'
import { contextmenu, shownMenu, type ContextMenuSlots } from '#ui/widgets/contextMenu/slots.ts'

interface MenuContent {
  title?: string
  entries: MenuEntry[]
}

const menus: { [Slot in keyof ContextMenuSlots]?: (item: ContextMenuSlots[Slot]) => MenuContent } = {
  avatarContextMenuData: (contact) => ({ entries: avatarEntries(contact) }),
  contactContextMenuData: (contact) => ({ title: nameOf(contact), entries: contactEntries(contact) }),
}

function contentOf<Slot extends keyof ContextMenuSlots>(slot: Slot, item?: ContextMenuSlots[Slot]) {
  return item && menus[slot]?.(item)
}

export function openMenuContent(): MenuContent | undefined {
  const slot = shownMenu.value?.slot
  return (slot && contentOf(slot, contextmenu[slot])) || undefined
}
