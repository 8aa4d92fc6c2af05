// The user wants to leave the meeting: a dialog asks whether, and whoever leads it may end it.
import { LeaveMeetingModalState } from '#ui/meetings/engine/meetingState.ts'
import { useParticipantsStore } from '#ui/meetings/engine/session/participantsStore.ts'
import { commit } from '#ui/state/store.ts'

export function askToLeave(): void {
  const { ACTIVE_ORGANIZER, ACTIVE_REGULAR } = LeaveMeetingModalState
  commit('meeting/SET_FIELDS', {
    leaveMeetingModalActive: useParticipantsStore().isOwnLeader ? ACTIVE_ORGANIZER : ACTIVE_REGULAR,
  })
}
