// The `callhistory` module of the store: the user's calls as the PBX keeps them, newest first.
import type { ActionContext, StoreModule } from '#ui/state/operations.ts'
import { store } from '#ui/state/store.ts'
import { session } from '#ui/state/session/session.ts'
import type { CallHistoryItem } from '#ui/calls/records/callHistoryItem.ts'
import { CallHistoryStorageService } from '#ui/storage/callHistoryStorageService.ts'

interface CallHistoryState {
  calls: CallHistoryItem[]
  missedCallsCount: number
  /** What this page has counted itself, for a PBX that keeps no history. */
  localMissedCallsCount: number
  /** The PBX was asked and its answer isn't applied yet. */
  syncing: boolean
  /** The PBX's first answer has come. */
  fetched: boolean
}

const mutations = {
  SET_CALLS(state: CallHistoryState, calls: CallHistoryItem[]): void {
    state.calls = calls.toSorted((a, b) => b.timestamp - a.timestamp)
  },
  /** A synchronisation may have brought the call already. */
  ADD_CALL(state: CallHistoryState, call: CallHistoryItem): void {
    state.calls = [call, ...state.calls.filter(({ id }) => id !== call.id)]
  },
  TRUNCATE_OLDER_CALLS(state: CallHistoryState, limit: number): void {
    state.calls = state.calls.slice(0, limit)
  },
  SET_MISSED_CALLS_COUNT(state: CallHistoryState, count: number): void {
    state.missedCallsCount = count
  },
  SET_LOCAL_MISSED_CALLS_COUNT(state: CallHistoryState, count: number): void {
    state.localMissedCallsCount = count
  },
  SET_SYNCING_STATE(state: CallHistoryState, syncing: boolean): void {
    state.syncing = syncing
    state.fetched ||= !syncing
  },
}

type Context = ActionContext<CallHistoryState, typeof mutations>

export const callhistory = {
  namespaced: true,
  state: (): CallHistoryState => ({
    calls: [],
    missedCallsCount: 0,
    localMissedCallsCount: 0,
    syncing: false,
    fetched: false,
  }),
  ends: 'link',
  getters: {
    enabled: (): boolean => store.getters.isCallHistorySyncEnabled,
    missedCalls: (state: CallHistoryState): number =>
      store.getters.isCallHistorySyncEnabled ? state.missedCallsCount : state.localMissedCallsCount,
  },
  mutations,
  actions: {
    storeCalls({ commit }: Context, calls: CallHistoryItem[]): void {
      commit('SET_CALLS', calls)
    },
    addCall({ commit }: Context, call: CallHistoryItem): void {
      commit('ADD_CALL', call)
    },
    truncateCalls({ commit, state }: Context, limit: number): void {
      if (state.calls.length > limit) commit('TRUNCATE_OLDER_CALLS', limit)
    },
    /** Cuts the list before its first call at or before that second. */
    removeDeletedCalls({ commit, state }: Context, timestamp: number): void {
      const first = state.calls.findIndex((call) => call.timestamp <= timestamp)
      if (first >= 0) commit('TRUNCATE_OLDER_CALLS', first)
    },
    setMissedCallsCount({ commit }: Context, count: number): void {
      commit('SET_MISSED_CALLS_COUNT', count)
    },
    /** After the sign-in, and whenever the stored count has changed. */
    loadLocalMissedCallsCount({ commit }: Context): void {
      commit(
        'SET_LOCAL_MISSED_CALLS_COUNT',
        CallHistoryStorageService.getMissedCallsCount(session.currentUserId),
      )
    },
    /** The user has seen the missed calls. */
    clearMissedCalls({ commit, state }: Context): void {
      if (store.getters.isCallHistorySyncEnabled && state.missedCallsCount > 0)
        session.callHistory?.clearMissedCalls()
      else {
        CallHistoryStorageService.setMissedCallsCount(session.currentUserId, 0)
        commit('SET_LOCAL_MISSED_CALLS_COUNT', 0)
      }
    },
    setSyncingState({ commit }: Context, syncing: boolean): void {
      commit('SET_SYNCING_STATE', syncing)
    },
  },
} satisfies StoreModule<CallHistoryState>

declare module '#ui/state/operations.ts' {
  interface AreaModules {
    callhistory: typeof callhistory
  }
}
