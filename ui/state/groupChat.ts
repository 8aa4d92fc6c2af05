// Who is picked for a new group or for the open one, and who is in the open one.
import { defineStore } from 'pinia'
import type { Raw } from 'vue'
import type { Contact } from '#ui/state/directory/contact.ts'
import { pinia } from '#ui/state/pinia.ts'

function add(list: Contact[], participant: Contact): void {
  if (!list.some(({ extension }) => extension === participant.extension)) list.push(participant)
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
  /** The chat from which the creation of a group was started. */
  selectedChatSessionId: string
}

export const useGroupChatStore = defineStore('groupChat', {
  state: (): GroupChatState => ({
    currentParticipants: [],
    selectedGroupParticipants: [],
    selectedExistingGroupParticipants: [],
    groupChatName: '',
    selectedChatSessionId: '',
  }),
  actions: {
    addParticipant(participant: Contact) {
      add(this.selectedGroupParticipants, participant)
    },
    addMultipleParticipants(participants: readonly Contact[]) {
      for (const participant of participants) this.addParticipant(participant)
    },
    removeParticipant(participant: Contact) {
      remove(this.selectedGroupParticipants, participant)
    },
    removeMultipleParticipants(participants: readonly Contact[]) {
      // A copy: the list may be the selection itself.
      for (const participant of participants.slice()) this.removeParticipant(participant)
    },
    setParticipants(participants: Contact[]) {
      this.selectedGroupParticipants = participants
    },
    clearParticipants() {
      this.selectedGroupParticipants = []
    },
    setCurrentParticipants(participants: Contact[]) {
      this.currentParticipants = participants
    },
    setName(name: string) {
      this.groupChatName = name.trim()
    },
    clearGroupName() {
      this.groupChatName = ''
    },
    addExistingSessionParticipant(participant: Contact) {
      add(this.selectedExistingGroupParticipants, participant)
    },
    addMultipleExistingGroupParticipants(participants: readonly Contact[]) {
      for (const participant of participants) this.addExistingSessionParticipant(participant)
    },
    removeExistingSessionParticipant(participant: Contact) {
      remove(this.selectedExistingGroupParticipants, participant)
    },
    removeMultipleExistingGroupParticipants(participants: readonly Contact[]) {
      for (const participant of participants.slice()) this.removeExistingSessionParticipant(participant)
    },
    clearExistingSessionParticipants() {
      this.selectedExistingGroupParticipants = []
    },
    setSelectedChatSessionId(sessionId: string) {
      this.selectedChatSessionId = sessionId
    },
  },
})

/** At sign-out: the next user must not find somebody else's picks. */
export const clearGroupChatStore = (): void => useGroupChatStore(pinia).$reset()
