// Who is picked for a new group or for the open one, and who is in the open one.
import { defineStore } from 'pinia'
import type { Raw } from 'vue'
import { keepForm } from '#ui/foundation/drafts.ts'
import { withoutPicks, withPicks } from '#ui/foundation/lists/picks.ts'
import { Contact } from '#ui/state/directory/contact.ts'
import { pinia } from '#ui/state/pinia.ts'

/** Leaves out extensions without a user, such as a fax. For one of these, the server refuses the whole group. */
const usersAmong = (participants: readonly Contact[]) => participants.filter(({ user_id }) => user_id)

function add(list: Contact[], participant: Contact): void {
  const isListed = list.some(({ extension }) => extension === participant.extension)
  if (!isListed) list.push(...usersAmong([participant]))
}

function remove(list: Contact[], participant: Contact): void {
  const at = list.findIndex(({ extension }) => extension === participant.extension)
  if (at >= 0) list.splice(at, 1)
}

interface GroupChatState {
  currentParticipants: Raw<Contact>[]
  selectedGroupParticipants: Raw<Contact>[]
  selectedExistingGroupParticipants: Raw<Contact>[]
  groupChatName: string
  /** The new group's members will see all of its history. */
  isShared: boolean
  /** The chat from which the creation of a group was started. */
  selectedChatSessionId: string
}

export const useGroupChatStore = defineStore('groupChat', {
  ends: { rest: 'user', currentParticipants: 'link' },
  state: (): GroupChatState => ({
    currentParticipants: [],
    selectedGroupParticipants: [],
    selectedExistingGroupParticipants: [],
    groupChatName: '',
    isShared: false,
    selectedChatSessionId: '',
  }),
  actions: {
    addParticipant(participant: Contact) {
      add(this.selectedGroupParticipants, participant)
    },
    addMultipleParticipants(participants: readonly Contact[]) {
      this.selectedGroupParticipants = withPicks(this.selectedGroupParticipants, usersAmong(participants))
    },
    removeParticipant(participant: Contact) {
      remove(this.selectedGroupParticipants, participant)
    },
    removeMultipleParticipants(participants: readonly Contact[]) {
      this.selectedGroupParticipants = withoutPicks(this.selectedGroupParticipants, participants)
    },
    setParticipants(participants: Contact[]) {
      this.selectedGroupParticipants = usersAmong(participants)
    },
    clearParticipants() {
      this.selectedGroupParticipants = []
    },
    setCurrentParticipants(participants: Contact[]) {
      this.currentParticipants = participants
    },
    setName(name: string) {
      this.groupChatName = name
    },
    clearGroupName() {
      this.groupChatName = ''
    },
    addExistingSessionParticipant(participant: Contact) {
      add(this.selectedExistingGroupParticipants, participant)
    },
    addMultipleExistingGroupParticipants(participants: readonly Contact[]) {
      this.selectedExistingGroupParticipants = withPicks(
        this.selectedExistingGroupParticipants,
        usersAmong(participants),
      )
    },
    removeExistingSessionParticipant(participant: Contact) {
      remove(this.selectedExistingGroupParticipants, participant)
    },
    removeMultipleExistingGroupParticipants(participants: readonly Contact[]) {
      this.selectedExistingGroupParticipants = withoutPicks(
        this.selectedExistingGroupParticipants,
        participants,
      )
    },
    clearExistingSessionParticipants() {
      this.selectedExistingGroupParticipants = []
    },
    setSelectedChatSessionId(sessionId: string) {
      this.selectedChatSessionId = sessionId
    },
  },
})

/** The picked contacts are kept as records of the PBX, since after a reload the directory isn't there yet. */
keepForm(
  'new group',
  () => {
    const { groupChatName, isShared, selectedGroupParticipants } = useGroupChatStore(pinia)
    const people = selectedGroupParticipants.map((contact) =>
      Object.assign({}, contact, { avatar: contact.avatar.slice(contact.avatarsIp.length) }),
    )
    return { groupChatName, isShared, people }
  },
  ({ people, ...rest }) =>
    useGroupChatStore(pinia).$patch({
      ...rest,
      selectedGroupParticipants: people.map((record) => new Contact(record)),
    }),
)
