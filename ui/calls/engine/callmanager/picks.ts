// Whom the user has picked: to add to a call, to hand a call to, or to call once they are free.
import type { CallManagerState as State, PickedContact } from '#ui/calls/engine/callmanager/state.ts'
import { withoutPicks, withPicks } from '#ui/foundation/lists/picks.ts'
import { commits, type ActionContext } from '#ui/state/operations.ts'

type Target = Extract<keyof State, `transferTo${string}`>

const sets =
  <Field extends Target>(field: Field) =>
  (state: State, target: State[Field]): void => {
    state[field] = target
  }

const clears =
  (field: Target) =>
  (state: State): void => {
    state[field] = null
  }

export const pickMutations = {
  SAVE_TO_CALLED_BUT_UNAVAILABLE_EXTENSIONS(
    { extensionsCalledButUnavailable: list }: State,
    extension: string,
  ): void {
    if (!list.includes(extension)) list.push(extension)
  },
  REMOVE_FROM_CALLED_BUT_UNAVAILABLE_EXTENSIONS(state: State, extension: string): void {
    state.extensionsCalledButUnavailable = state.extensionsCalledButUnavailable.filter(
      (one) => one !== extension,
    )
  },
  ADD_PARTICIPANT_TO_ONGOING_CALL(state: State, contact: PickedContact): void {
    state.selectedOngoingCallParticipants.push(contact)
  },
  REMOVE_PARTICIPANT_FROM_ONGOING_CALL(
    { selectedOngoingCallParticipants: list }: State,
    contact: PickedContact,
  ): void {
    const at = list.findIndex(({ extension }) => extension === contact.extension)
    if (at >= 0) list.splice(at, 1)
  },
  REMOVE_ALL_PARTICIPANTS_FROM_ONGOING_CALL(state: State): void {
    state.selectedOngoingCallParticipants = []
  },
  SET_ONGOING_CALL_PARTICIPANTS(state: State, contacts: PickedContact[]): void {
    state.selectedOngoingCallParticipants = contacts
  },
  SET_TRANSFER_CONTACT: sets('transferToContact'),
  SET_TRANSFER_QUEUE: sets('transferToQueue'),
  SET_TRANSFER_AGENT: sets('transferToAgent'),
  SET_TRANSFER_RING_GROUP: sets('transferToRingGroup'),
  CLEAR_TRANSFER_CONTACT: clears('transferToContact'),
  CLEAR_TRANSFER_QUEUE: clears('transferToQueue'),
  CLEAR_TRANSFER_AGENT: clears('transferToAgent'),
  CLEAR_TRANSFER_RING_GROUP: clears('transferToRingGroup'),
}

type Context = ActionContext<State, typeof pickMutations>
const only = commits<typeof pickMutations>()

export const pickActions = {
  saveToCalledButUnavailableList: only('SAVE_TO_CALLED_BUT_UNAVAILABLE_EXTENSIONS'),
  removeFromCalledButUnavailableList: only('REMOVE_FROM_CALLED_BUT_UNAVAILABLE_EXTENSIONS'),

  addParticipantToOngoingCall: only('ADD_PARTICIPANT_TO_ONGOING_CALL'),
  removeParticipantFromOngoingCall: only('REMOVE_PARTICIPANT_FROM_ONGOING_CALL'),
  removeAllParticipantsFromOngoingCall: only('REMOVE_ALL_PARTICIPANTS_FROM_ONGOING_CALL'),
  addMultipleParticipantsToOngoingCall({ state, commit }: Context, contacts: readonly PickedContact[]): void {
    commit('SET_ONGOING_CALL_PARTICIPANTS', withPicks(state.selectedOngoingCallParticipants, contacts))
  },
  removeMultipleParticipantsFromOngoingCall(
    { state, commit }: Context,
    contacts: readonly PickedContact[],
  ): void {
    commit('SET_ONGOING_CALL_PARTICIPANTS', withoutPicks(state.selectedOngoingCallParticipants, contacts))
  },

  setTransferContact: only('SET_TRANSFER_CONTACT'),
  setTransferQueue: only('SET_TRANSFER_QUEUE'),
  setTransferAgent: only('SET_TRANSFER_AGENT'),
  setTransferRingGroup: only('SET_TRANSFER_RING_GROUP'),
  clearTransferContact: only('CLEAR_TRANSFER_CONTACT'),
  clearTransferQueue: only('CLEAR_TRANSFER_QUEUE'),
  clearTransferAgent: only('CLEAR_TRANSFER_AGENT'),
  clearTransferRingGroup: only('CLEAR_TRANSFER_RING_GROUP'),
}
