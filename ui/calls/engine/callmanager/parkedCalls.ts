// The calls that wait in the PBX's parking lots, and whom they are from.
import type { CallManagerState as State } from '#ui/calls/engine/callmanager/state.ts'
import type { ContactMatch } from '#ui/calls/engine/records/contactMatch.ts'
import { Emitter } from '#ui/foundation/emitter.ts'
import type { ParkedCallRecord } from '#ui/session/calls.wire.ts'
import { engine } from '#ui/state/engines/engines.ts'
import { commits, type ActionContext } from '#ui/state/operations.ts'

/** Tells of each call that is parked from now on, but not of those that the PBX lists after the sign-in. */
export const parkings = new Emitter<{ parked: [call: ParkedCallRecord] }>()

export const parkingMutations = {
  LOAD_PARKED_CALLS(state: State, calls: ParkedCallRecord[]): void {
    state.parkedCalls = calls
    state.parkedCallContactMatches = {}
  },
  ADD_TO_PARKED_CALLS(state: State, call: ParkedCallRecord): void {
    state.parkedCalls = [...state.parkedCalls.filter(({ uid }) => uid !== call.uid), call]
  },
  REMOVE_FROM_PARKED_CALLS(state: State, uid: string): void {
    state.parkedCalls = state.parkedCalls.filter((call) => call.uid !== uid)
    Reflect.deleteProperty(state.parkedCallContactMatches, uid)
  },
  SET_PARKED_CALL_CONTACT_MATCH(state: State, { uid, match }: { uid: string; match: ContactMatch }): void {
    state.parkedCallContactMatches[uid] = match
  },
}

type Context = ActionContext<State, typeof parkingMutations>

export const parkingActions = {
  loadParkedCalls({ commit }: Context, calls: ParkedCallRecord[]): void {
    commit('LOAD_PARKED_CALLS', calls)
    const integrations = engine('integrations')
    if (calls.length && integrations.hasMatchedParkedCalls) void integrations.matchAllParkedCalls()
  },
  addToParkedCalls({ commit }: Context, call: ParkedCallRecord): void {
    commit('ADD_TO_PARKED_CALLS', call)
    parkings.emit('parked', call)
    void engine('integrations').matchParkedCallContact(call)
    engine('notifications').notifyCallParked(call)
  },
  removeParkedCall: commits<typeof parkingMutations>()('REMOVE_FROM_PARKED_CALLS'),
}
