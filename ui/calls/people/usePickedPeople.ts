// Everybody who is picked to be brought into a call or a conference. The directory writes to the same lists.
import { computed, onUnmounted } from 'vue'
import type { PickedContact } from '#ui/calls/engine/callmanager/state.ts'
import { dispatch, store } from '#ui/state/store.ts'
import { isLinkLost } from '#ui/widgets/forms/formDraft.ts'

/** Each purpose has a list of its own, since people who are picked for a new conference aren't meant for a call meanwhile. */
const lists = {
  newConference: {
    read: () => store.state.conferencing.selectedCreatingConferenceParticipants,
    add: (person: PickedContact) => dispatch('conferencing/addCreatingConferenceParticipant', person),
    remove: (person: PickedContact) => dispatch('conferencing/removeCreatingConferenceParticipant', person),
    clear: () => dispatch('conferencing/clearCreatingConferenceParticipants'),
  },
  conference: {
    read: () => store.state.conferencing.selectedExistingConferenceParticipants,
    add: (person: PickedContact) => dispatch('conferencing/addExistingConferenceParticipant', person),
    remove: (person: PickedContact) => dispatch('conferencing/removeExistingConferenceParticipant', person),
    clear: () => dispatch('conferencing/clearExistingConferenceParticipants'),
  },
  call: {
    read: () => store.state.callmanager.selectedOngoingCallParticipants,
    add: (person: PickedContact) => dispatch('callmanager/addParticipantToOngoingCall', person),
    remove: (person: PickedContact) => dispatch('callmanager/removeParticipantFromOngoingCall', person),
    clear: () => dispatch('callmanager/removeAllParticipantsFromOngoingCall'),
  },
}

export function usePickedPeople(purpose: keyof typeof lists) {
  const { read, add, remove, clear } = lists[purpose]

  // The picked people go with the form, but for those of a new conference. The stores say what a lost link takes.
  onUnmounted(() => purpose === 'newConference' || isLinkLost() || void clear())
  return { picked: computed<readonly PickedContact[]>(read), add, remove, clear }
}
