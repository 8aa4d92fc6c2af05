// Asks whether the user wants to leave the meeting. Whoever leads it may end it there.
import { LeaveMeetingModalState } from '#ui/meetings/engine/meetingState.ts'
import { useOngoingMeetingStore } from '#ui/meetings/engine/session/ongoingStore.ts'
import { useParticipantsStore } from '#ui/meetings/engine/session/participantsStore.ts'
import { engine } from '#ui/state/engines/engines.ts'
import { SocketState } from '#ui/state/session/socket.ts'
import { commit, store } from '#ui/state/store.ts'

export function askToLeave(): void {
  const isSignedIn = store.state.socket.socketState === SocketState.AUTHORIZED
  // While a lost link to the PBX comes back no dialog can show, so the user leaves at once. A guest has no such link.
  if (!isSignedIn && !useOngoingMeetingStore().isExternalJoin) {
    void engine('meetingSession').leaveServices()
    return
  }
  const { ACTIVE_ORGANIZER, ACTIVE_REGULAR } = LeaveMeetingModalState
  commit('meeting/SET_FIELDS', {
    leaveMeetingModalActive: useParticipantsStore().isOwnLeader ? ACTIVE_ORGANIZER : ACTIVE_REGULAR,
  })
}
