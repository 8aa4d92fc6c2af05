// The `threads` module of the store: the thread panel, and what is unread in threads.
import { database } from '#ui/chat/engine/chatDatabase.ts'
import type { ChatSession } from '#ui/chat/records/chatSession.ts'
import type { Message } from '#ui/chat/records/message.ts'
import { MessageDraft, type MentionPosition } from '#ui/chat/records/messageDraft.ts'
import type { Thread } from '#ui/chat/records/thread.ts'
import { drafts } from '#ui/foundation/drafts.ts'
import type { ActionContext, PayloadOf, StoreModule } from '#ui/state/operations.ts'
import { store } from '#ui/state/store.ts'
import { DatabaseServiceFactory } from '#ui/storage/databaseServiceFactory.ts'

interface Panel {
  threadPanelActive: boolean
  chatSession: ChatSession | null
  /** The root of the thread in the panel, which may have no thread yet. */
  parentMessage: Message | null
  selectedThread: Thread | null
}

interface ThreadsState extends Panel {
  /** The number of unread replies in all threads; null until it was loaded. */
  totalUnreadCount: number | null
  /** The number of unread replies by thread id, without the threads that have none. */
  sessionsThreadIdUnreadCountMap: Map<string, number>
}

const closedPanel: Panel = {
  threadPanelActive: false,
  chatSession: null,
  parentMessage: null,
  selectedThread: null,
}

const threadsState = (): ThreadsState => ({
  ...closedPanel,
  totalUnreadCount: null,
  sessionsThreadIdUnreadCountMap: new Map(),
})

const mutations = {
  STATE_CLEANUP(state: ThreadsState): void {
    Object.assign(state, closedPanel)
  },
  SET_THREAD_PANEL_STATE(state: ThreadsState, isActive: boolean): void {
    state.threadPanelActive = isActive
  },
  SET_CHAT_SESSION(state: ThreadsState, session: ChatSession | null): void {
    state.chatSession = session
  },
  SET_PARENT_MESSAGE(state: ThreadsState, message: Message | null): void {
    state.parentMessage = message
  },
  SET_DRAFT_MAP_ENTRY(_: ThreadsState, entry: { parentMessageId: string; message: MessageDraft }): void {
    drafts.thread.set(entry.parentMessageId, entry.message)
  },
  REMOVE_DRAFT_MAP_ENTRY(_: ThreadsState, rootId: string): void {
    drafts.thread.delete(rootId)
  },
  SET_MENTIONS_MAP_ENTRY(
    _: ThreadsState,
    entry: { parentMessageId: string; mentions: MentionPosition[] },
  ): void {
    drafts.threadMentions.set(entry.parentMessageId, entry.mentions)
  },
  REMOVE_MENTIONS_MAP_ENTRY(_: ThreadsState, rootId: string): void {
    drafts.threadMentions.delete(rootId)
  },
  SET_SELECTED_THREAD(state: ThreadsState, thread: Thread | null): void {
    state.selectedThread = thread
  },
  SET_SELECTED_THREAD_UNREAD_COUNT({ selectedThread }: ThreadsState, count: number): void {
    if (selectedThread) selectedThread.unread = count
  },
  SET_TOTAL_UNREAD_COUNT(state: ThreadsState, count: number): void {
    state.totalUnreadCount = Math.max(0, count)
  },
  MARK_AS_MUTED({ selectedThread }: ThreadsState): void {
    if (selectedThread) selectedThread.muted = true
  },
  MARK_AS_UNMUTED({ selectedThread }: ThreadsState): void {
    if (selectedThread) selectedThread.muted = false
  },
  UPDATE_SESSION_SINGLE_THREAD_UNREAD_COUNT(
    { sessionsThreadIdUnreadCountMap: counts }: ThreadsState,
    { threadId, unreadCount = 0 }: { threadId: string; unreadCount?: number },
  ): void {
    if (unreadCount > 0) counts.set(threadId, unreadCount)
    else counts.delete(threadId)
  },
}

type Context = ActionContext<ThreadsState, typeof mutations>

/** An action that only commits the mutation. */
const commits =
  <Name extends keyof typeof mutations>(name: Name) =>
  ({ commit }: Context, ...payload: PayloadOf<(typeof mutations)[Name]>): void =>
    commit(name, ...payload)

function addToThread({ state, commit }: Context, threadId: string, more: number): void {
  const unreadCount = (state.sessionsThreadIdUnreadCountMap.get(threadId) ?? 0) + more
  commit('UPDATE_SESSION_SINGLE_THREAD_UNREAD_COUNT', { threadId, unreadCount })
}

export const threads = {
  namespaced: true,
  state: threadsState,
  ends: { rest: 'link', threadPanelActive: 'user', parentMessage: 'user' },
  getters: {
    getThreadDraft:
      () =>
      (rootId: string): MessageDraft =>
        drafts.thread.get(rootId) ?? new MessageDraft(),
    getThreadMentions:
      () =>
      (rootId: string): MentionPosition[] =>
        drafts.threadMentions.get(rootId) ?? [],
    isThreadsTotalUnreadCountLoaded: (state: ThreadsState): boolean => state.totalUnreadCount !== null,
    getThreadUnreadCount:
      (state: ThreadsState) =>
      (threadId: string): number =>
        state.sessionsThreadIdUnreadCountMap.get(threadId) ?? 0,
    /** The getter gives a function, since the store would keep the first answer for ever. */
    getThreadsUnreadMessages: () => async (): Promise<Thread[]> =>
      (await database().getAll()).filter(({ unread }) => unread > 0),
  },
  mutations,
  actions: {
    showThreadPanel({ commit }: Context): void {
      commit('SET_THREAD_PANEL_STATE', true)
    },
    hideThreadPanel: commits('STATE_CLEANUP'),
    updateChatSession({ commit }: Context, sessionId: string): void {
      commit('SET_CHAT_SESSION', store.getters['chat/sessionsById'].get(sessionId) ?? null)
    },
    updateThreadParentMessage: commits('SET_PARENT_MESSAGE'),
    saveThreadDraft: commits('SET_DRAFT_MAP_ENTRY'),
    deleteThreadDraft: commits('REMOVE_DRAFT_MAP_ENTRY'),
    saveThreadMentions: commits('SET_MENTIONS_MAP_ENTRY'),
    deleteThreadMentions: commits('REMOVE_MENTIONS_MAP_ENTRY'),
    updateSelectedThread: commits('SET_SELECTED_THREAD'),

    /** Takes the total and each thread's count from the local store. */
    async loadThreadTotalUnreadCount({ state, commit }: Context): Promise<void> {
      const db = await DatabaseServiceFactory.whenOpen()
      if (!db) return
      const stored = await db.getAll().catch(() => [])
      if (DatabaseServiceFactory.dbName !== db.dbName) return
      const counts = new Map(stored.map(({ id, unread }) => [id, unread]))
      for (const threadId of new Set([...state.sessionsThreadIdUnreadCountMap.keys(), ...counts.keys()]))
        commit('UPDATE_SESSION_SINGLE_THREAD_UNREAD_COUNT', { threadId, unreadCount: counts.get(threadId) })
      commit(
        'SET_TOTAL_UNREAD_COUNT',
        stored.reduce((sum, { unread }) => sum + unread, 0),
      )
    },
    incrementTotalThreadUnreadCount({ state, commit }: Context, count: number): void {
      commit('SET_TOTAL_UNREAD_COUNT', (state.totalUnreadCount ?? 0) + count)
    },
    decrementTotalThreadUnreadCount({ state, commit }: Context, count: number): void {
      commit('SET_TOTAL_UNREAD_COUNT', (state.totalUnreadCount ?? 0) - count)
    },
    incrementSelectedThreadUnreadCount({ state, commit }: Context, count: number): void {
      commit('SET_SELECTED_THREAD_UNREAD_COUNT', (state.selectedThread?.unread ?? 0) + count)
    },
    clearSelectedThreadUnreadCount({ commit }: Context): void {
      commit('SET_SELECTED_THREAD_UNREAD_COUNT', 0)
    },
    markThreadAsMuted({ state, commit }: Context, threadId: string): void {
      if (state.selectedThread?.id === threadId) commit('MARK_AS_MUTED')
    },
    markThreadAsUnmuted({ state, commit }: Context, threadId: string): void {
      if (state.selectedThread?.id === threadId) commit('MARK_AS_UNMUTED')
    },
    incrementSessionSingleThreadUnreadCount(context: Context, by: { threadId: string; value: number }): void {
      addToThread(context, by.threadId, by.value)
    },
    decrementSessionSingleThreadUnreadCount(context: Context, by: { threadId: string; value: number }): void {
      addToThread(context, by.threadId, -by.value)
    },
    updateSessionThreadsUnreadCount({ commit }: Context, list: readonly Thread[]): void {
      for (const { id: threadId, unread: unreadCount } of list)
        commit('UPDATE_SESSION_SINGLE_THREAD_UNREAD_COUNT', { threadId, unreadCount })
    },
  },
} satisfies StoreModule<ThreadsState>

declare module '#ui/state/operations.ts' {
  interface AreaModules {
    threads: typeof threads
  }
}
