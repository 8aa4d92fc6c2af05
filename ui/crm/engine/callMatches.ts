// Gives names to the outside parties of parked calls and of conferences.
import { onEnd } from '#ui/foundation/endings.ts'
import { isExternalNumber } from '#ui/calls/engine/callmanager/callerNames.ts'
import type { ContactMatch } from '#ui/calls/engine/records/contactMatch.ts'
import { matchContactByNumber } from '#ui/crm/engine/matching.ts'
import type { ParkedCallRecord } from '#ui/session/calls.wire.ts'
import { commit, store } from '#ui/state/store.ts'

/** The searches for a conference's participants, by number: however often its events name one, it is searched once. */
const conferenceMatchCache = new Map<string, Promise<ContactMatch | null>>()
let isInitialMatchDone = false

const parkedCalls = () => store.state.callmanager.parkedCalls

export async function matchParkedCallContact({ uid, parkee_num }: ParkedCallRecord): Promise<void> {
  if (!parkee_num || !isExternalNumber(parkee_num)) return
  const match = await matchContactByNumber(parkee_num)
  if (match && parkedCalls().some((call) => call.uid === uid))
    commit('callmanager/SET_PARKED_CALL_CONTACT_MATCH', { uid, match })
}

export async function matchAllParkedCalls(): Promise<void> {
  // The mark is set first: a list that arrives during these searches would otherwise go without names.
  isInitialMatchDone = true
  await Promise.allSettled(parkedCalls().map(matchParkedCallContact))
}

/** Parked calls are searched only once the CRMs' sign-ins are known, or the search would miss the CRMs. */
export const shouldMatchParkedCalls = (): boolean => isInitialMatchDone

function getMatchForNumber(number: string): Promise<ContactMatch | null> {
  const search = conferenceMatchCache.get(number) ?? matchContactByNumber(number)
  conferenceMatchCache.set(number, search)
  return search
}

export async function matchConferenceParticipant(cid: string): Promise<void> {
  if (!cid || !isExternalNumber(cid) || store.state.conferencing.conferenceContactMatches[cid]) return
  const search = getMatchForNumber(cid)
  const match = await search
  if (match && conferenceMatchCache.get(cid) === search)
    commit('conferencing/SET_CONFERENCE_CONTACT_MATCH', { cid, match })
}

export async function matchAllConferenceParticipants(): Promise<void> {
  const participants = store.state.conferencing.conferences.flatMap((conference) => conference.participants)
  await Promise.allSettled(participants.map(({ cid }) => matchConferenceParticipant(cid)))
}

export function clearConferenceMatchCache(): void {
  conferenceMatchCache.clear()
  commit('conferencing/CLEAR_CONFERENCE_CONTACT_MATCHES')
}

onEnd('link', () => {
  isInitialMatchDone = false
  clearConferenceMatchCache()
})
