// How a screen opens a context menu: with the click or the request for a menu, and the item that it is about.
import { hideAllMenus } from '#ui/kit/menus/menus.ts'
import { keyOfParticipant } from '#ui/meetings/records/meeting.ts'
import type { Anchor } from '#ui/widgets/contextMenu/placement.ts'
import {
  closeContextMenu,
  contextmenu,
  ContextMenuNamePrefix as Prefix,
  shownMenu,
  type ContextMenuSlots as Slots,
  type MenuContact,
} from '#ui/widgets/contextMenu/slots.ts'

interface Opening {
  prefix: Prefix
  key: string | number
  /** The same click closes the menu when it is open. */
  toggles?: boolean
  upward?: boolean
  /** The menu opens under the middle of what was clicked, wherever the pointer was. */
  centred?: boolean
  onClose?: (() => void) | undefined
}

function anchorOf(event: MouseEvent, opener: Element | null, { upward, centred }: Opening): Anchor {
  // A click by keyboard has no place of its own, so the menu opens at the element.
  const hasPointer = event.clientX !== 0 || event.clientY !== 0
  if (!opener || (hasPointer && !centred)) return { x: event.clientX, y: event.clientY, upward }
  const { left, width, top, bottom } = opener.getBoundingClientRect()
  return centred ? { x: left + width / 2, y: bottom, centred } : { x: left, y: upward ? top : bottom, upward }
}

function open<Slot extends keyof Slots>(
  event: MouseEvent,
  slot: Slot,
  data: Slots[Slot],
  opening: Opening,
): void {
  event.preventDefault()
  const { prefix, key, toggles, onClose } = opening
  const id = `${prefix}-${key}`
  const wasOpen = shownMenu.value?.id === id
  closeContextMenu({ isReplaced: true })
  hideAllMenus()
  if (!key || (toggles && wasOpen)) return
  const opener = [event.currentTarget, event.target].find((target) => target instanceof Element) ?? null
  contextmenu[slot] = data
  const anchor = anchorOf(event, opener, opening)
  shownMenu.value = { slot, prefix, id, opener, anchor, onClose }
}

export function loadDataAndOpenMessageContextMenu(
  event: MouseEvent,
  message: Slots['messageContextMenuData']['message'],
  bus: Slots['messageContextMenuData']['bus'],
): void {
  const opening = { prefix: Prefix.MESSAGE, key: message.id, toggles: true, upward: true }
  open(event, 'messageContextMenuData', { message, bus }, opening)
}

export function loadDataAndOpenThreadOptionsContextMenu(
  event: MouseEvent,
  data: Slots['threadOptionsContextMenuData'],
): void {
  open(event, 'threadOptionsContextMenuData', data, { prefix: Prefix.THREAD_OPTIONS, key: data.thread.id })
}

export function loadDataAndOpenAvatarContextMenu(
  event: MouseEvent,
  contact: Slots['avatarContextMenuData'],
): void {
  open(event, 'avatarContextMenuData', contact, { prefix: Prefix.AVATAR, key: contact.extension })
}

export function loadDataAndOpenConversationContextMenu(
  event: MouseEvent,
  data: Slots['conversationContextMenuData'],
): void {
  const key = data.conversation.chat_session?.id ?? ''
  open(event, 'conversationContextMenuData', data, { prefix: Prefix.CONVERSATION, key, toggles: true })
}

export function loadDataAndOpenSmsConversationContextMenu(event: MouseEvent, conversationId: string): void {
  const opening = { prefix: Prefix.SMS_CONVERSATION, key: conversationId, toggles: true }
  open(event, 'smsConversationContextMenuData', conversationId, opening)
}

export function loadDataAndOpenSmsMessageContextMenu(
  event: MouseEvent,
  data: Slots['smsMessageContextMenuData'],
): void {
  open(event, 'smsMessageContextMenuData', data, { prefix: Prefix.SMS_MESSAGE, key: data.messageId })
}

/** The key of a contact's menu. An extension without a user, such as a fax, has no id. */
export const getContextMenuContactId = (contact: MenuContact): string | number =>
  contact.id || ('extension' in contact ? contact.extension : '')

export function loadDataAndOpenContactContextMenu(
  event: MouseEvent,
  contact: MenuContact,
  onClose?: () => void,
): void {
  const key = getContextMenuContactId(contact)
  open(event, 'contactContextMenuData', contact, { prefix: Prefix.CONTACT, key, onClose })
}

export function loadDataAndOpenMeetingParticipantContextMenu(
  event: MouseEvent,
  person: Slots['meetingParticipantContextMenuData'],
): void {
  const opening = { prefix: Prefix.MEETING_PARTICIPANT, key: keyOfParticipant(person) }
  open(event, 'meetingParticipantContextMenuData', person, opening)
}

export function loadDataAndOpenParticipantContextMenu(
  event: MouseEvent,
  participant: Slots['participantContextMenuData'],
): void {
  const opening = { prefix: Prefix.ONGOING_PARTICIPANT, key: participant.uuid, toggles: true }
  open(event, 'participantContextMenuData', participant, opening)
}

export function loadDataAndOpenChangeAvatarContextMenu(
  event: MouseEvent,
  data: Slots['changeAvatarContextMenuData'],
): void {
  open(event, 'changeAvatarContextMenuData', data, {
    prefix: data.dropdownElementId,
    key: data.id,
    centred: true,
  })
}
