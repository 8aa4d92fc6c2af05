// What a member of a conference is called: by the directory, by the CRMs, or as the PBX has it.
import { isParticipant, type ConferenceMember } from '#ui/calls/engine/records/conference.ts'
import { readableNumber } from '#ui/state/directory/phoneNumber.ts'
import { store } from '#ui/state/store.ts'

export const nameOfMember = (member: ConferenceMember): string =>
  readableNumber(
    store.state.contacts?.getByExtension(member.cid)?.name ||
      store.state.conferencing.conferenceContactMatches[member.cid]?.name ||
      (isParticipant(member) ? member.name : member.cid_name),
  )
