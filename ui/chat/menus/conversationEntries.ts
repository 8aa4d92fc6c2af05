// What the menu of a chat in the list of conversations offers.
import { ChatAPI } from '#ui/chat/engine/chatApi.ts'
import type { ChatSession } from '#ui/chat/records/chatSession.ts'
import { t } from '#ui/foundation/internationalisation.ts'
import { store } from '#ui/state/store.ts'
import { entriesOf, type MaybeEntry, type MenuEntry } from '#ui/widgets/contextMenu/entries.ts'
import type { ContextMenuSlots } from '#ui/widgets/contextMenu/slots.ts'

type Slot = ContextMenuSlots['conversationContextMenuData']

export const pinEntry = ({ id, pinned_timestamp }: ChatSession): MenuEntry =>
  pinned_timestamp > 0n
    ? { text: t('chat.unpin-chat'), icon: 'pin-off', choose: () => ChatAPI.sessionUnpin(id) }
    : { text: t('chat.pin-chat'), icon: 'pin', choose: () => ChatAPI.sessionPin(id) }

export const muteEntry = ({ id, group }: ChatSession): MenuEntry =>
  group?.muted
    ? { text: t('chat.unmute-chat'), icon: 'bell', choose: () => ChatAPI.sessionGroupMute(id, false) }
    : { text: t('chat.mute-chat'), icon: 'bell-off', choose: () => ChatAPI.sessionGroupMute(id, true) }

/** The entry that closes a chat or brings it back. It is disabled during a call with that chat. */
function closeEntry({ conversation, showClosed, eventBus }: Slot, { id }: ChatSession): MenuEntry {
  const entry: MenuEntry = showClosed
    ? {
        text: t('chat.move-to-active-chats'),
        icon: 'folder-input',
        choose: () => eventBus.emit('move-conversation', id),
      }
    : {
        text: t('chat.close-chat'),
        icon: 'archive',
        choose: () => eventBus.emit('close-conversation', conversation),
      }
  return conversation.call_session ? { ...entry, choose: undefined } : entry
}

export async function markAsRead(session: ChatSession): Promise<void> {
  await ChatAPI.sessionMarkRead(session)
  await ChatAPI.sessionUpdate(session)
}

function readEntry(session: ChatSession): MaybeEntry {
  if (session.unread !== 0 || session.marked_unread)
    return { text: t('chat.mark-as-read'), icon: 'check-check', choose: () => markAsRead(session) }
  return (
    store.state.chat.features.markAsUnreadEnabled && {
      text: t('chat.mark-as-unread'),
      icon: 'circle-dot',
      choose: () => ChatAPI.sessionMarkUnread(session.id),
    }
  )
}

export function conversationEntries(slot: Slot): MenuEntry[] {
  const session = store.getters['chat/sessionsById'].get(slot.conversation.chat_session?.id ?? '')
  if (!session) return []
  const { features } = store.state.chat
  const { group, message } = session
  const isActive = !group || !!group.active
  return entriesOf([
    features.pinSessionEnabled && isActive && message && pinEntry(session),
    features.muteGroupEnabled && isActive && group && muteEntry(session),
    closeEntry(slot, session),
    message && readEntry(session),
  ])
}
