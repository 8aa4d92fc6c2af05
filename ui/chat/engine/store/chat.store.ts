// The `chat` module of the store: the user's chat sessions and what the screens need to show them.
import { chatState, type ChatState } from '#ui/chat/engine/store/chatState.ts'
import { mutations, type Context } from '#ui/chat/engine/store/context.ts'
import { messageActions } from '#ui/chat/engine/store/messageActions.ts'
import { sessionActions } from '#ui/chat/engine/store/sessionActions.ts'
import { distinctChatName } from '#ui/chat/engine/text/chatNames.ts'
import type { ChatSession } from '#ui/chat/records/chatSession.ts'
import type { Message } from '#ui/chat/records/message.ts'
import type { TypingState } from '#ui/chat/records/typingState.ts'
import { computedPerItem } from '#ui/foundation/lists/computedPerItem.ts'
import { Contact } from '#ui/state/directory/contact.ts'
import type { PayloadOf, StoreModule } from '#ui/state/operations.ts'
import { store } from '#ui/state/store.ts'

/** An unread session as the tray and the menu of unread messages list it. */
export type UnreadEntry = { name: string; unread: number } & (
  | { type: 'chat'; user_id: string; extension?: string }
  | { type: 'group_chat'; session_id: string; muted: boolean }
)

/** An action that only commits the mutation. */
const commits =
  <Name extends keyof typeof mutations>(name: Name) =>
  ({ commit }: Context, ...payload: PayloadOf<(typeof mutations)[Name]>): void =>
    commit(name, ...payload)

const isMuted = ({ features }: ChatState, { group }: ChatSession): boolean =>
  features.muteGroupEnabled && !!group?.muted
const unreadOf = (sessions: ChatSession[]): number => sessions.reduce((sum, { unread }) => sum + unread, 0)
const hasUnread = computedPerItem(({ unread }: ChatSession) => unread > 0)
/** All that counts or lists unread chats reads the getter, and so shares its one pass over the chats. */
const unreadSessions = (): ChatSession[] => store.getters['chat/unreadSessions']

function describeUnread(state: ChatState, session: ChatSession): UnreadEntry {
  const { id, unread, remote = '' } = session
  const name = distinctChatName(session)
  if (session.group)
    return { type: 'group_chat', session_id: id, name, unread, muted: isMuted(state, session) }
  const user = store.getters.getContactByUserId(remote)
  const extension = user instanceof Contact ? { extension: user.extension } : {}
  return { type: 'chat', ...extension, user_id: remote, name, unread }
}

export const chat = {
  namespaced: true,
  state: chatState,
  ends: {
    rest: 'link',
    playingVoiceMessageId: 'user',
    plainTextMessages: 'user',
    groupsWithIconUpdateInProgress: 'user',
    features: 'never',
    config: 'never',
  },
  release({ cachedVoiceMessages }: ChatState): void {
    for (const url of cachedVoiceMessages.values()) URL.revokeObjectURL(url)
  },
  getters: {
    sessionsById: (state: ChatState): ReadonlyMap<string, ChatSession> =>
      new Map(state.sessions.map((session) => [session.id, session])),
    typingBySessionId: (state: ChatState): ReadonlyMap<string, TypingState> =>
      new Map(state.sessionsTyping.map((typing) => [typing.session_id, typing])),
    /** A muted session raises no notifications and stays out of the total that draws attention. */
    isSessionMuted:
      (state: ChatState) =>
      (session: ChatSession): boolean =>
        isMuted(state, session),
    numOfUnreadMessages: (): number => unreadOf(unreadSessions()),
    numOfUnreadMessagesNonMuted: (state: ChatState): number =>
      unreadOf(unreadSessions().filter((session) => !isMuted(state, session))),
    unreadSessions: (state: ChatState): ChatSession[] => state.sessions.filter(hasUnread),
    formattedUnreadSessions: (state: ChatState): UnreadEntry[] =>
      unreadSessions().map((session) => describeUnread(state, session)),
    unreadMarkedSessions: (state: ChatState): ChatSession[] =>
      state.sessions.filter(({ marked_unread }) => marked_unread),
    isRepliedMessageCached:
      (state: ChatState) =>
      (id: string): boolean =>
        state.cachedRepliedMessages.has(id),
    getRepliedMessageById:
      (state: ChatState) =>
      (id: string): Message | null =>
        state.cachedRepliedMessages.get(id) ?? null,
    getVoiceMessageById:
      (state: ChatState) =>
      (id: string): string | null =>
        state.cachedVoiceMessages.get(id) ?? null,
    isPlainTextMessage:
      (state: ChatState) =>
      (id: string): boolean =>
        state.plainTextMessages.includes(id),
  },
  mutations,
  actions: {
    ...sessionActions,
    ...messageActions,
    setFeatureFlags: commits('SET_FEATURE_FLAGS'),
    setFeatureFlag: commits('SET_FEATURE_FLAG'),
    setChatConfig: commits('SET_CHAT_CONFIG'),
    updateSessionsTimestamp: commits('UPDATE_SESSION_TIMESTAMP'),
    setPreviousSessionsTimestamp: commits('SET_PREVIOUS_SESSIONS_TIMESTAMP'),
    setSessionPinned: commits('SET_SESSION_PINNED'),
    setSessionUnpinned: commits('SET_SESSION_UNPINNED'),
    muteSession: commits('SET_MUTED_SESSION'),
    clearSessionUnread: commits('CLEAR_SESSION_UNREAD'),
    markSessionUnread: commits('MARK_SESSION_UNREAD'),
    updateDraftMessage: commits('UPDATE_DRAFT_MESSAGE'),
    updateMessageMentions: commits('UPDATE_MESSAGE_MENTIONS'),
    updateSessionName: commits('UPDATE_SESSION_NAME'),
    updateSessionGroupType: commits('UPDATE_SESSION_GROUP_TYPE'),
    updateSessionIcon: commits('UPDATE_SESSION_ICON'),
    updateSessionAdmin: commits('UPDATE_SESSION_ADMIN'),
    updateSessionPinnedMessage: commits('UPDATE_SESSION_PINNED_MESSAGE'),
    addTypingUser: commits('ADD_TYPING_USER'),
    removeTypingUser: commits('REMOVE_TYPING_USER'),
    cacheVoiceMessage: commits('ADD_VOICE_MESSAGE_TO_CACHE'),
    setPlayingVoiceMessage: commits('SET_PLAYING_VOICE_MESSAGE'),
    addToPlainTextMessages: commits('ADD_TO_PLAIN_TEXT_MESSAGES'),
    removeFromPlainTextMessages: commits('REMOVE_FROM_PLAIN_TEXT_MESSAGES'),
    markGroupIconAsUpdating: commits('SAVE_TO_GROUPS_WITH_ICON_UPDATE_IN_PROGRESS'),
    markGroupIconAsFinishedUpdating: commits('REMOVE_FROM_GROUPS_WITH_ICON_UPDATE_IN_PROGRESS'),
    setPendingJumpMessage: commits('SET_PENDING_JUMP_MESSAGE'),
  },
} satisfies StoreModule<ChatState>

declare module '#ui/state/operations.ts' {
  interface AreaModules {
    chat: typeof chat
  }
}
