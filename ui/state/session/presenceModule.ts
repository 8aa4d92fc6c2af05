// The `presence` module of the store: everybody's presence, and what the user's own status menu needs.
import type { ActionContext, StoreModule } from '#ui/state/operations.ts'
import type { PresenceRecord, PresenceReply, StatusRecord } from '#ui/session/presence.wire.ts'
import { Presence, PresenceContainer, Status } from '#ui/session/records/presence.ts'

interface PresenceState {
  presence: PresenceContainer
  /** What the status menu offers. */
  statuses: Status[]
  /** When the user's own status ends, in seconds since the epoch; 0 when it doesn't. */
  my_expiry: number
}

const mutations = {
  SET_EXTENSIONS_PRESENCE(state: PresenceState, records: PresenceRecord[]) {
    state.presence = new PresenceContainer(records.map((record) => new Presence(record)))
  },
  SET_STATUSES(state: PresenceState, statuses: StatusRecord[]) {
    state.statuses = statuses.map((status) => new Status(status))
  },
  /** The record is complete: what it doesn't say is no longer so. */
  UPDATE_EXTENSION_PRESENCE(state: PresenceState, record: PresenceRecord) {
    const presence = state.presence.getByExtension(record.ex)
    if (presence) Object.assign(presence, new Presence(record))
  },
  ADD_EXTENSION_PRESENCE(state: PresenceState, presence: Presence) {
    state.presence.add(presence)
  },
  SET_EXPIRATION(state: PresenceState, seconds: number) {
    state.my_expiry = seconds
  },
}

type Context = ActionContext<PresenceState, typeof mutations>

const defaults = (): PresenceState => ({ presence: new PresenceContainer(), statuses: [], my_expiry: 0 })

export const presence = {
  namespaced: true,
  state: defaults,
  ends: 'link',
  getters: {},
  mutations,
  actions: {
    loadPresence(
      { commit }: Context,
      { extensions, statuses, my_expiry }: Required<Omit<PresenceReply, 'action' | 'actionid'>>,
    ) {
      commit('SET_EXTENSIONS_PRESENCE', extensions)
      commit('SET_STATUSES', statuses)
      commit('SET_EXPIRATION', my_expiry)
    },
    /** For somebody of whom the PBX has said nothing yet. */
    addExtensionPresence({ commit }: Context, extension: string) {
      commit('ADD_EXTENSION_PRESENCE', new Presence({ ex: extension }))
    },
    updateExtensionPresence({ state, commit }: Context, { info }: { info: PresenceRecord }) {
      if (state.presence.getByExtension(info.ex)) commit('UPDATE_EXTENSION_PRESENCE', info)
      else commit('ADD_EXTENSION_PRESENCE', new Presence(info))
    },
    updateExpiration({ commit }: Context, { my_expiry }: { my_expiry: number }) {
      commit('SET_EXPIRATION', my_expiry)
    },
  },
} satisfies StoreModule<PresenceState>
