// What picking somebody in the directory means in each mode. The selections belong to the screens that set the mode.
import type { PickedContact, RingGroup } from '#ui/calls/engine/callmanager/state.ts'
import { BgJob, type ConferenceMember } from '#ui/calls/engine/records/conference.ts'
import type { Agent } from '#ui/contactCentre/engine/people/agent.ts'
import { addPeople, mayRemove, removePeople, type PeopleForm } from '#ui/meetings/engine/formPeople.ts'
import type { MeetingParticipantRecord } from '#ui/meetings/meetings.wire.ts'
import { regular } from '#ui/meetings/records/scheduleForm.ts'
import { useOngoingMeetingStore } from '#ui/meetings/engine/session/ongoingStore.ts'
import { useParticipantsStore } from '#ui/meetings/engine/session/participantsStore.ts'
import { Contact } from '#ui/state/directory/contact.ts'
import { useGroupChatStore } from '#ui/state/groupChat.ts'
import type { Queue } from '#ui/state/root/rootState.ts'
import { dispatch, store } from '#ui/state/store.ts'
import { DirectorySelectionMode as Mode } from '#ui/state/values.ts'

/** An agent of the contact centre, with the agent's number in place of an extension. */
export interface AgentEntry extends RingGroup {
  readonly state: Agent['loginStatusText']
}
/** What a row of the directory list stands for. */
export type DirectoryEntry = Contact | Queue | RingGroup | AgentEntry
/** An external contact's e-mail address. */
interface PickedAddress {
  readonly email: string
}
/** What can be picked: a row of the directory list, or one number or address of an external contact. */
export type Pickable = DirectoryEntry | PickedContact | PickedAddress

/** What identifies an entry, since names may repeat: its number, or the address of an external contact. */
export function numberOf(entry: Pickable): string {
  if ('extension' in entry) return entry.extension
  return 'number' in entry ? entry.number : entry.email.toLowerCase()
}

export interface SelectionRules {
  picked: () => readonly (Pickable | null)[]
  /** The numbers that can't be picked, since they take part already, such as the members of a chat. */
  locked?: () => readonly (string | undefined)[]
  /**
   * The numbers that a conference has called, also those that it failed to reach. Only a click on their own row tries
   * them again.
   */
  members?: () => readonly string[]
  add: (entries: readonly Pickable[]) => unknown
  remove: (entries: readonly Pickable[]) => unknown
  /** Only extensions with a user are listed. */
  usersOnly?: true
  /** Whether the numbers or the addresses of external contacts can be picked, if any. */
  takesExternal?: 'numbers' | 'addresses'
}

const contactsIn = (entries: readonly Pickable[]) => entries.filter((entry) => entry instanceof Contact)
const peopleIn = (entries: readonly Pickable[]) => entries.filter((entry) => 'extension' in entry)
const groupsIn = (entries: readonly Pickable[]) => entries.filter((entry) => 'number' in entry)

const calls = () => store.state.callmanager
const otherParty = () => [calls().activeCallContactData?.extension]
const members = () => store.state.conferencing.currentConferenceParticipants
const memberNumbers = () => members().map(({ cid }) => cid)
const hasFailed = (member: ConferenceMember) => member instanceof BgJob && member.isCallFailed

const participantsIn = (entries: readonly Pickable[]): MeetingParticipantRecord[] =>
  entries.flatMap((entry) => {
    if ('extension' in entry) return regular({ extension: entry.extension })
    return 'email' in entry ? regular({ email: entry.email }) : []
  })
const toPicked = ({ extension, email = '' }: MeetingParticipantRecord) =>
  extension ? { name: '', extension } : { email }

const meetingPeople = (form: PeopleForm): SelectionRules => ({
  picked: () => store.state.meeting[form].map(toPicked),
  locked: () =>
    store.state.meeting[form].flatMap((person) =>
      mayRemove(form, person) ? [] : numberOf(toPicked(person)),
    ),
  add: (entries) => addPeople(form, participantsIn(entries)),
  remove: (entries) => removePeople(form, participantsIn(entries)),
  takesExternal: 'addresses',
})

export const selectionModes: Partial<Record<Mode, SelectionRules>> = {
  [Mode.CREATING_CONF]: {
    picked: () => store.state.conferencing.selectedCreatingConferenceParticipants,
    locked: () => members().flatMap((member) => (hasFailed(member) ? [] : member.cid)),
    members: memberNumbers,
    add: (entries) => dispatch('conferencing/addCreatingConferenceMultipleParticipants', peopleIn(entries)),
    remove: (entries) =>
      dispatch('conferencing/removeCreatingConferenceMultipleParticipants', peopleIn(entries)),
    takesExternal: 'numbers',
  },
  [Mode.EXISTING_CONF]: {
    picked: () => store.state.conferencing.selectedExistingConferenceParticipants,
    locked: memberNumbers,
    members: memberNumbers,
    add: (entries) => dispatch('conferencing/addExistingConferenceMultipleParticipants', peopleIn(entries)),
    remove: (entries) =>
      dispatch('conferencing/removeExistingConferenceMultipleParticipants', peopleIn(entries)),
    takesExternal: 'numbers',
  },
  [Mode.CREATING_GROUP]: {
    usersOnly: true,
    picked: () => useGroupChatStore().selectedGroupParticipants,
    add: (entries) => useGroupChatStore().addMultipleParticipants(contactsIn(entries)),
    remove: (entries) => useGroupChatStore().removeMultipleParticipants(contactsIn(entries)),
  },
  [Mode.EXISTING_SESSION]: {
    usersOnly: true,
    picked: () => useGroupChatStore().selectedExistingGroupParticipants,
    locked: () => useGroupChatStore().currentParticipants.map(numberOf),
    add: (entries) => useGroupChatStore().addMultipleExistingGroupParticipants(contactsIn(entries)),
    remove: (entries) => useGroupChatStore().removeMultipleExistingGroupParticipants(contactsIn(entries)),
  },
  [Mode.CREATING_MEETING]: meetingPeople('creatingParticipants'),
  [Mode.SCHEDULING_MEETING]: meetingPeople('schedulingParticipants'),
  [Mode.INVITE_PARTICIPANTS]: {
    picked: () => useOngoingMeetingStore().pickedColleagues.map((extension) => ({ name: '', extension })),
    locked: () => useParticipantsStore().present.map(({ extension }) => extension),
    add: (entries) => useOngoingMeetingStore().pickedColleagues.push(...entries.map(numberOf)),
    remove(entries) {
      const ongoing = useOngoingMeetingStore()
      const numbers = entries.map(numberOf)
      ongoing.pickedColleagues = ongoing.pickedColleagues.filter((one) => !numbers.includes(one))
    },
  },
  [Mode.ADD_TO_ONGOING_CALL]: {
    picked: () => calls().selectedOngoingCallParticipants,
    locked: otherParty,
    add: (entries) => dispatch('callmanager/addMultipleParticipantsToOngoingCall', peopleIn(entries)),
    remove: (entries) => dispatch('callmanager/removeMultipleParticipantsFromOngoingCall', peopleIn(entries)),
    takesExternal: 'numbers',
  },
  [Mode.TRANSFER_TO_CONTACT]: {
    picked: () => [calls().transferToContact],
    locked: otherParty,
    add: (entries) => dispatch('callmanager/setTransferContact', peopleIn(entries)[0] ?? null),
    remove: () => dispatch('callmanager/clearTransferContact'),
    takesExternal: 'numbers',
  },
  [Mode.TRANSFER_TO_QUEUE]: {
    picked: () => [calls().transferToQueue],
    add: (entries) => dispatch('callmanager/setTransferQueue', groupsIn(entries)[0] ?? null),
    remove: () => dispatch('callmanager/clearTransferQueue'),
  },
  [Mode.TRANSFER_TO_AGENT]: {
    picked: () => [calls().transferToAgent],
    add: (entries) => dispatch('callmanager/setTransferAgent', groupsIn(entries)[0] ?? null),
    remove: () => dispatch('callmanager/clearTransferAgent'),
  },
  [Mode.TRANSFER_TO_RING_GROUP]: {
    picked: () => [calls().transferToRingGroup],
    add: (entries) => dispatch('callmanager/setTransferRingGroup', groupsIn(entries)[0] ?? null),
    remove: () => dispatch('callmanager/clearTransferRingGroup'),
  },
}
