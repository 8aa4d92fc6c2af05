// What the `conferencing` module of the store holds.
import type { Conference, ConferenceMember } from '#ui/calls/engine/records/conference.ts'
import type { ContactMatch } from '#ui/calls/engine/records/contactMatch.ts'

/** A contact of the directory, or one number under a name. */
export interface PickedEntry {
  readonly name: string
  readonly extension: string
}

export interface ConferencingState {
  conferences: Conference[]
  /** By number, for members from outside. */
  conferenceContactMatches: Record<string, ContactMatch>
  selectedConference: Conference | null
  /** The member list of the conference on screen: the list itself, no copy. */
  currentConferenceParticipants: ConferenceMember[]
  /** Picked to start or join a conference. */
  selectedCreatingConferenceParticipants: PickedEntry[]
  /** Picked to add to a running one. */
  selectedExistingConferenceParticipants: PickedEntry[]
}

export const conferencingDefaults = (): ConferencingState => ({
  conferences: [],
  conferenceContactMatches: {},
  selectedConference: null,
  currentConferenceParticipants: [],
  selectedCreatingConferenceParticipants: [],
  selectedExistingConferenceParticipants: [],
})
