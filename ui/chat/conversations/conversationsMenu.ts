// The menu above the list of chats.
import {
  openGroupCreation,
  openThreadsList,
  reSyncEntireChatHistory,
} from '#ui/chat/conversations/commands.ts'
import { chatSyncState } from '#ui/chat/engine/sync/syncMachine.ts'
import { formatNotificationCount } from '#ui/foundation/texts/formatting.ts'
import { t } from '#ui/foundation/internationalisation.ts'
import { store } from '#ui/state/store.ts'
import { entriesOf, type MenuEntry } from '#ui/widgets/contextMenu/entries.ts'

interface Sidebar {
  /** The column is collapsed, and its header has no room for buttons. */
  collapsed: boolean
  hasThreads: boolean
  showClosedChats: () => void
  closeAllChats: () => void
}

export function conversationsMenu({
  collapsed,
  hasThreads,
  showClosedChats,
  closeAllChats,
}: Sidebar): MenuEntry[] {
  const threadsUnread = store.state.threads.totalUnreadCount
  const isBusy = chatSyncState.value === 'syncing' || chatSyncState.value === 'resyncing'
  return entriesOf(
    [
      collapsed &&
        store.state.chat.features.createGroupEnabled && {
          text: t('chat.create-group-chat'),
          icon: 'square-pen',
          choose: openGroupCreation,
        },
      collapsed &&
        hasThreads && {
          text: t('chat.threads') + (threadsUnread ? ` (${formatNotificationCount(threadsUnread)})` : ''),
          icon: 'messages-square',
          choose: () => openThreadsList(),
        },
    ],
    [
      { text: t('chat.show-closed-chats'), icon: 'archive', choose: showClosedChats },
      { text: t('chat.close-all-chats'), icon: 'circle-x', choose: closeAllChats },
      {
        text: t('chat.resync-chat-history'),
        icon: 'refresh-cw',
        choose: isBusy ? undefined : reSyncEntireChatHistory,
      },
    ],
  )
}
