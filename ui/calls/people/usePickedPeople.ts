// Everybody who is picked to be brought into a call or a conference. The directory writes to the same lists.
import { computed, onUnmounted, shallowRef } from 'vue'
import type { PickedContact } from '#ui/calls/engine/callmanager/state.ts'
import { withoutPicks } from '#ui/foundation/lists/picks.ts'
import { Contact } from '#ui/state/directory/contact.ts'
import { dispatch, store } from '#ui/state/store.ts'
import { DirectorySelectionMode as Mode } from '#ui/state/values.ts'
import { isLinkLost } from '#ui/widgets/forms/formDraft.ts'

export function usePickedPeople() {
  /** For a plain call: those who aren't in the directory. */
  const numbers = shallowRef<PickedContact[]>([])

  const allSelectedParticipants = computed<PickedContact[]>(() => [
    ...store.state.callmanager.selectedOngoingCallParticipants,
    ...numbers.value,
    ...store.state.conferencing.selectedCreatingConferenceParticipants,
    ...store.state.conferencing.selectedExistingConferenceParticipants,
  ])

  function addParticipant(person: PickedContact): void {
    const mode = store.state.selectionMode
    if (mode === Mode.CREATING_CONF) void dispatch('conferencing/addCreatingConferenceParticipant', person)
    else if (mode === Mode.EXISTING_CONF)
      void dispatch('conferencing/addExistingConferenceParticipant', person)
    else if (person instanceof Contact) void dispatch('callmanager/addParticipantToOngoingCall', person)
    else numbers.value = [...numbers.value, person]
  }

  /** From whichever list holds them. */
  function removeParticipant(person: PickedContact): void {
    numbers.value = withoutPicks(numbers.value, [person])
    void dispatch('callmanager/removeParticipantFromOngoingCall', person)
    void dispatch('conferencing/removeCreatingConferenceParticipant', person)
    void dispatch('conferencing/removeExistingConferenceParticipant', person)
  }

  function deselectAll(): void {
    numbers.value = []
    void dispatch('callmanager/removeAllParticipantsFromOngoingCall')
    void dispatch('conferencing/clearCreatingConferenceParticipants')
    void dispatch('conferencing/clearExistingConferenceParticipants')
  }

  // The stores say which of them a lost link takes.
  onUnmounted(() => isLinkLost() || deselectAll())
  return { allSelectedParticipants, addParticipant, removeParticipant, deselectAll }
}
