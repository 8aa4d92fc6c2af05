// What each context menu offers for the item in its slot. A new menu is a line here.
import { conversationEntries } from '#ui/chat/menus/conversationEntries.ts'
import { downloadedAs } from '#ui/chat/menus/downloadedFile.ts'
import { messageEntries } from '#ui/chat/menus/messageEntries.ts'
import { threadEntries } from '#ui/chat/menus/threadEntries.ts'
import { avatarEntries, contactEntries, nameOf } from '#ui/contacts/menus/contactEntries.ts'
import { distinctNameOfParticipant } from '#ui/meetings/engine/session/namesakes.ts'
import { participantEntries } from '#ui/meetings/panels/participantEntries.ts'
import { meetingParticipantEntries } from '#ui/meetings/schedule/participantEntries.ts'
import { smsConversationEntries, smsMessageEntries } from '#ui/sms/menus/smsEntries.ts'
import type { MenuEntry } from '#ui/widgets/contextMenu/entries.ts'
import { contextmenu, shownMenu, type ContextMenuSlots } from '#ui/widgets/contextMenu/slots.ts'
import { changePictureEntries } from '#ui/widgets/pictures/changePictureEntries.ts'

interface MenuContent {
  title?: string
  entries: MenuEntry[]
}

const menus: { [Slot in keyof ContextMenuSlots]?: (item: ContextMenuSlots[Slot]) => MenuContent } = {
  avatarContextMenuData: (contact) => ({ entries: avatarEntries(contact) }),
  changeAvatarContextMenuData: (item) => ({ entries: changePictureEntries(item) }),
  contactContextMenuData: (contact) => ({ title: nameOf(contact), entries: contactEntries(contact) }),
  conversationContextMenuData: (item) => ({ entries: conversationEntries(item) }),
  meetingParticipantContextMenuData: (person) => ({ entries: meetingParticipantEntries(person) }),
  participantContextMenuData: (participant) => ({
    title: distinctNameOfParticipant(participant),
    entries: participantEntries(participant),
  }),
  messageContextMenuData: (item) => ({
    entries: downloadedAs.value === null ? [] : messageEntries(item, downloadedAs.value),
  }),
  smsConversationContextMenuData: (id) => ({ entries: smsConversationEntries(id) }),
  smsMessageContextMenuData: (item) => ({ entries: smsMessageEntries(item) }),
  threadOptionsContextMenuData: (item) => ({ entries: threadEntries(item) }),
}

function contentOf<Slot extends keyof ContextMenuSlots>(slot: Slot, item?: ContextMenuSlots[Slot]) {
  return item && menus[slot]?.(item)
}

export function openMenuContent(): MenuContent | undefined {
  const slot = shownMenu.value?.slot
  return (slot && contentOf(slot, contextmenu[slot])) || undefined
}
