// What the open context menu is about. Each kind of menu has a slot, and at most one is filled.
import { shallowReactive, shallowRef } from 'vue'
import type { ChatSession } from '#ui/chat/records/chatSession.ts'
import type { Message } from '#ui/chat/records/message.ts'
import type { Thread } from '#ui/chat/records/thread.ts'
import { onHideAllMenus } from '#ui/kit/menus/menus.ts'
import type { MeetingParticipant } from '#ui/meetings/engine/session/participantsStore.ts'
import type { MeetingParticipantRecord } from '#ui/meetings/meetings.wire.ts'
import type { Conversation } from '#ui/state/conversations/conversation.ts'
import type { Contact } from '#ui/state/directory/contact.ts'
import type { Emitter } from '#ui/foundation/emitter.ts'
import type { Anchor } from '#ui/widgets/contextMenu/placement.ts'

/**
 * The kinds of menus. A menu's element has its prefix as a class, and as its id the prefix, a hyphen and the item's
 * key.
 */
export const ContextMenuNamePrefix = {
  AVATAR: 'avatar-context-menu',
  MESSAGE: 'message-context-menu',
  CONVERSATION: 'conversation-context-menu',
  SMS_CONVERSATION: 'sms-conversation-context-menu',
  SMS_MESSAGE: 'sms-message-context-menu',
  CONTACT: 'sidebar-contact-context-menu',
  CHANGE_AVATAR: 'change-avatar-context-menu',
  CHANGE_GROUP_ICON: 'change-group-icon-context-menu',
  THREAD_OPTIONS: 'thread-options-context-menu',
  MEETING_PARTICIPANT: 'meeting-participant-context-menu',
  ONGOING_PARTICIPANT: 'participant-context-menu',
} as const
export type ContextMenuNamePrefix = (typeof ContextMenuNamePrefix)[keyof typeof ContextMenuNamePrefix]

/** What the message menu tells the list that opened it. */
interface MessageMenuEvents {
  'message-deleted-locally': [message: { sessionId: string; msgId: string }]
  'open-delete-message-dialog': [message: Message]
}

export type MessageMenuBus = Pick<Emitter<MessageMenuEvents>, 'emit'>

/** What the conversation menu asks of the list that opened it. */
export interface ConversationMenuEvents {
  'close-conversation': [conversation: Conversation]
  'move-conversation': [chatSessionId: string]
}

/** Somebody of the PBX's contact book, as far as the menus read the record. */
export interface ExternalMenuContact {
  readonly id: string | number
  readonly name?: string
  readonly first_name?: string
  readonly last_name?: string
  readonly phones?: readonly { number: string; label?: string }[]
  readonly emails?: readonly { email: string; label?: string }[]
}

export type MenuContact = Contact | ExternalMenuContact

export interface ContextMenuSlots {
  avatarContextMenuData: Contact
  /** `id` is the user's, or that of a group's chat session. */
  changeAvatarContextMenuData: {
    id: string
    dropdownElementId: (typeof ContextMenuNamePrefix)['CHANGE_AVATAR' | 'CHANGE_GROUP_ICON']
  }
  contactContextMenuData: MenuContact
  conversationContextMenuData: {
    conversation: Conversation
    /** The list shows the closed chats. */
    showClosed: boolean
    eventBus: Pick<Emitter<ConversationMenuEvents>, 'emit'>
  }
  /** Somebody in the form that schedules a meeting. */
  meetingParticipantContextMenuData: MeetingParticipantRecord
  /** Somebody in the meeting that the user is in. */
  participantContextMenuData: MeetingParticipant
  messageContextMenuData: { message: Message; bus: MessageMenuBus }
  /** The conversation's id. */
  smsConversationContextMenuData: string
  smsMessageContextMenuData: { sessionId: string; messageId: string }
  threadOptionsContextMenuData: ThreadOptionsContextMenuData
}

interface ThreadOptionsContextMenuData {
  thread: Thread
  chatSession: ChatSession
}

/** The data of the open menu. It is only reactive as a whole, since the records in it belong to others. */
export const contextmenu = shallowReactive<Partial<ContextMenuSlots>>({})

export interface ShownMenu {
  slot: keyof ContextMenuSlots
  prefix: ContextMenuNamePrefix
  /** The id of the menu's element. */
  id: string
  anchor: Anchor
  /** What was clicked to open it. */
  opener: Element | null
  /** Called when the menu closes, but not when another one takes its place. */
  onClose?: (() => void) | undefined
}

export const shownMenu = shallowRef<ShownMenu>()

export function closeContextMenu({ isReplaced = false } = {}): void {
  const menu = shownMenu.value
  if (!menu) return
  shownMenu.value = undefined
  contextmenu[menu.slot] = undefined
  if (!isReplaced) menu.onClose?.()
}

onHideAllMenus(closeContextMenu)
