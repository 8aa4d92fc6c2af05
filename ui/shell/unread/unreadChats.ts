// The chats with messages that the user hasn't read.
import type { UnreadEntry as UnreadSession } from '#ui/chat/engine/store/chat.store.ts'
import { tLabel } from '#ui/foundation/internationalisation.ts'
import type { UnreadKind } from '#ui/shell/unread/unreadKinds.ts'
import { dispatch, store } from '#ui/state/store.ts'
import { NavigationTab } from '#ui/state/values.ts'

const sessions = () => store.getters['chat/formattedUnreadSessions']

function open(session: UnreadSession): Promise<void> {
  if (session.type === 'group_chat') return dispatch('selectSession', session.session_id)
  const { extension, user_id } = session
  // Without an extension, the colleague is no longer in the directory.
  return extension ? dispatch('selectExtension', { extension }) : dispatch('selectArchived', user_id)
}

export const unreadChats: UnreadKind = {
  tab: NavigationTab.CHAT,
  count: () => store.getters['chat/numOfUnreadMessages'],
  nonMuted: () => store.getters['chat/numOfUnreadMessagesNonMuted'],
  entries: () =>
    sessions().map((session) => ({
      key: `chat-${session.type === 'chat' ? session.user_id : session.session_id}`,
      icon: session.type === 'chat' ? 'message-square' : 'users',
      text: `${tLabel('navigation.chat')} ${session.name}`,
      count: session.unread,
      open: () => open(session),
    })),
  tray: () => ({
    unreadChatSessions: sessions().map((session) => ({
      extension: '',
      user_id: '',
      session_id: '',
      ...session,
    })),
  }),
}
