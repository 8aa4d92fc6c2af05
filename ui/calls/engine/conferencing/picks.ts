// What the user has chosen on the conference screens: a conference, and people to bring into it.
import type { ConferencingState as State, PickedEntry } from '#ui/calls/engine/conferencing/state.ts'
import type { Conference, ConferenceMember } from '#ui/calls/engine/records/conference.ts'
import { withoutPicks, withPicks } from '#ui/foundation/lists/picks.ts'
import { commits, type ActionContext } from '#ui/state/operations.ts'

/** Somebody who is no longer picked. An outside contact has no extension and stands for all its numbers. */
type Unpicked = { readonly extension: string } | { readonly numbers: readonly { number: string }[] }

function without(picked: readonly PickedEntry[], entries: Unpicked | readonly Unpicked[]): PickedEntry[] {
  const gone = [entries]
    .flat()
    .flatMap((entry) =>
      'extension' in entry ? entry : entry.numbers.map(({ number }) => ({ extension: number })),
    )
  return withoutPicks(picked, gone)
}

export const pickMutations = {
  SET_SELECTED_CONFERENCE(state: State, conference: Conference | null): void {
    state.selectedConference = conference
  },
  SET_CURRENT_CONFERENCE_PARTICIPANTS(state: State, members: ConferenceMember[]): void {
    state.currentConferenceParticipants = members
  },
  ADD_CREATING_CONFERENCE_PARTICIPANT(state: State, entry: PickedEntry | PickedEntry[]): void {
    state.selectedCreatingConferenceParticipants = state.selectedCreatingConferenceParticipants.concat(entry)
  },
  REMOVE_CREATING_CONFERENCE_PARTICIPANT(state: State, entry: Unpicked): void {
    state.selectedCreatingConferenceParticipants = without(
      state.selectedCreatingConferenceParticipants,
      entry,
    )
  },
  SET_CREATING_CONFERENCE_PARTICIPANTS(state: State, entries: PickedEntry[]): void {
    state.selectedCreatingConferenceParticipants = entries
  },
  CLEAR_CREATING_CONFERENCE_PARTICIPANTS(state: State): void {
    state.selectedCreatingConferenceParticipants = []
  },
  ADD_EXISTING_CONFERENCE_PARTICIPANT(state: State, entry: PickedEntry): void {
    state.selectedExistingConferenceParticipants.push(entry)
  },
  REMOVE_EXISTING_CONFERENCE_PARTICIPANT(state: State, entry: Unpicked): void {
    state.selectedExistingConferenceParticipants = without(
      state.selectedExistingConferenceParticipants,
      entry,
    )
  },
  SET_EXISTING_CONFERENCE_PARTICIPANTS(state: State, entries: PickedEntry[]): void {
    state.selectedExistingConferenceParticipants = entries
  },
  CLEAR_EXISTING_CONFERENCE_PARTICIPANTS(state: State): void {
    state.selectedExistingConferenceParticipants = []
  },
}

type Context = ActionContext<State, typeof pickMutations>
const only = commits<typeof pickMutations>()

export const pickActions = {
  setSelectedConference: only('SET_SELECTED_CONFERENCE'),
  setCurrentConferenceParticipants: only('SET_CURRENT_CONFERENCE_PARTICIPANTS'),

  addCreatingConferenceParticipant: only('ADD_CREATING_CONFERENCE_PARTICIPANT'),
  removeCreatingConferenceParticipant: only('REMOVE_CREATING_CONFERENCE_PARTICIPANT'),
  setCreatingConferenceParticipants: only('SET_CREATING_CONFERENCE_PARTICIPANTS'),
  clearCreatingConferenceParticipants: only('CLEAR_CREATING_CONFERENCE_PARTICIPANTS'),
  addCreatingConferenceMultipleParticipants(
    { state, commit }: Context,
    entries: readonly PickedEntry[],
  ): void {
    commit(
      'SET_CREATING_CONFERENCE_PARTICIPANTS',
      withPicks(state.selectedCreatingConferenceParticipants, entries),
    )
  },
  removeCreatingConferenceMultipleParticipants(
    { state, commit }: Context,
    entries: readonly Unpicked[],
  ): void {
    commit(
      'SET_CREATING_CONFERENCE_PARTICIPANTS',
      without(state.selectedCreatingConferenceParticipants, entries),
    )
  },

  addExistingConferenceParticipant: only('ADD_EXISTING_CONFERENCE_PARTICIPANT'),
  removeExistingConferenceParticipant: only('REMOVE_EXISTING_CONFERENCE_PARTICIPANT'),
  clearExistingConferenceParticipants: only('CLEAR_EXISTING_CONFERENCE_PARTICIPANTS'),
  addExistingConferenceMultipleParticipants(
    { state, commit }: Context,
    entries: readonly PickedEntry[],
  ): void {
    commit(
      'SET_EXISTING_CONFERENCE_PARTICIPANTS',
      withPicks(state.selectedExistingConferenceParticipants, entries),
    )
  },
  removeExistingConferenceMultipleParticipants(
    { state, commit }: Context,
    entries: readonly Unpicked[],
  ): void {
    commit(
      'SET_EXISTING_CONFERENCE_PARTICIPANTS',
      without(state.selectedExistingConferenceParticipants, entries),
    )
  },
}
