// What picking somebody in the directory means in each mode. The selections belong to the screens that set the mode.
import type { PickedContact, RingGroup } from '#ui/calls/engine/callmanager/state.ts'
import { BgJob, type ConferenceMember } from '#ui/calls/engine/records/conference.ts'
import { Contact } from '#ui/state/directory/contact.ts'
import { useGroupChatStore } from '#ui/state/groupChat.ts'
import type { Queue } from '#ui/state/root/rootState.ts'
import { dispatch, store } from '#ui/state/store.ts'
import { DirectorySelectionMode as Mode } from '#ui/state/values.ts'

/** What a row of the directory list stands for. */
export type DirectoryEntry = Contact | Queue | RingGroup
/** Or one number of an external contact. */
export type Pickable = DirectoryEntry | PickedContact

/** Entries are told apart by it: names may repeat. */
export const numberOf = (entry: Pickable): string => ('extension' in entry ? entry.extension : entry.number)

export interface SelectionRules {
  picked: () => readonly (Pickable | null)[]
  /** The numbers that are part of it already, and so can't be picked. */
  locked?: () => readonly (string | undefined)[]
  /** Of a conference: also those whom it failed to reach. Only a click on their own row tries them again. */
  members?: () => readonly string[]
  add: (entries: readonly Pickable[]) => unknown
  remove: (entries: readonly Pickable[]) => unknown
  takesExternalNumbers?: true
}

const contactsIn = (entries: readonly Pickable[]) => entries.filter((entry) => entry instanceof Contact)
const peopleIn = (entries: readonly Pickable[]) => entries.filter((entry) => 'extension' in entry)
const groupsIn = (entries: readonly Pickable[]) => entries.filter((entry) => 'number' in entry)

const calls = () => store.state.callmanager
const otherParty = () => [calls().activeCallContactData?.extension]
const members = () => store.state.conferencing.currentConferenceParticipants
const memberNumbers = () => members().map(({ cid }) => cid)
const hasFailed = (member: ConferenceMember) => member instanceof BgJob && member.isCallFailed

export const selectionModes: Partial<Record<Mode, SelectionRules>> = {
  [Mode.CREATING_CONF]: {
    picked: () => store.state.conferencing.selectedCreatingConferenceParticipants,
    locked: () => members().flatMap((member) => (hasFailed(member) ? [] : member.cid)),
    members: memberNumbers,
    add: (entries) => dispatch('conferencing/addCreatingConferenceMultipleParticipants', peopleIn(entries)),
    remove: (entries) =>
      dispatch('conferencing/removeCreatingConferenceMultipleParticipants', peopleIn(entries)),
    takesExternalNumbers: true,
  },
  [Mode.EXISTING_CONF]: {
    picked: () => store.state.conferencing.selectedExistingConferenceParticipants,
    locked: memberNumbers,
    members: memberNumbers,
    add: (entries) => dispatch('conferencing/addExistingConferenceMultipleParticipants', peopleIn(entries)),
    remove: (entries) =>
      dispatch('conferencing/removeExistingConferenceMultipleParticipants', peopleIn(entries)),
    takesExternalNumbers: true,
  },
  [Mode.CREATING_GROUP]: {
    picked: () => useGroupChatStore().selectedGroupParticipants,
    add: (entries) => useGroupChatStore().addMultipleParticipants(contactsIn(entries)),
    remove: (entries) => useGroupChatStore().removeMultipleParticipants(contactsIn(entries)),
  },
  [Mode.EXISTING_SESSION]: {
    picked: () => useGroupChatStore().selectedExistingGroupParticipants,
    locked: () => useGroupChatStore().currentParticipants.map(numberOf),
    add: (entries) => useGroupChatStore().addMultipleExistingGroupParticipants(contactsIn(entries)),
    remove: (entries) => useGroupChatStore().removeMultipleExistingGroupParticipants(contactsIn(entries)),
  },
  [Mode.ADD_TO_ONGOING_CALL]: {
    picked: () => calls().selectedOngoingCallParticipants,
    locked: otherParty,
    add: (entries) => dispatch('callmanager/addMultipleParticipantsToOngoingCall', peopleIn(entries)),
    remove: (entries) => dispatch('callmanager/removeMultipleParticipantsFromOngoingCall', peopleIn(entries)),
    takesExternalNumbers: true,
  },
  [Mode.TRANSFER_TO_CONTACT]: {
    picked: () => [calls().transferToContact],
    locked: otherParty,
    add: (entries) => dispatch('callmanager/setTransferContact', peopleIn(entries)[0] ?? null),
    remove: () => dispatch('callmanager/clearTransferContact'),
    takesExternalNumbers: true,
  },
  [Mode.TRANSFER_TO_QUEUE]: {
    picked: () => [calls().transferToQueue],
    add: (entries) => dispatch('callmanager/setTransferQueue', groupsIn(entries)[0] ?? null),
    remove: () => dispatch('callmanager/clearTransferQueue'),
  },
  [Mode.TRANSFER_TO_RING_GROUP]: {
    picked: () => [calls().transferToRingGroup],
    add: (entries) => dispatch('callmanager/setTransferRingGroup', groupsIn(entries)[0] ?? null),
    remove: () => dispatch('callmanager/clearTransferRingGroup'),
  },
}
