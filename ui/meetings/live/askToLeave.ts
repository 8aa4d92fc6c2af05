// The user wants to leave the meeting: a dialog asks whether, and whoever leads it may end it.
import { LeaveMeetingModalState } from '#ui/meetings/engine/meetingState.ts'
import { useOngoingMeetingStore } from '#ui/meetings/engine/session/ongoingStore.ts'
import { useParticipantsStore } from '#ui/meetings/engine/session/participantsStore.ts'
import { engine } from '#ui/state/engines/engines.ts'
import { SocketState } from '#ui/state/session/socket.ts'
import { commit, store } from '#ui/state/store.ts'

export function askToLeave(): void {
  const isSignedIn = store.state.socket.socketState === SocketState.AUTHORIZED
  // While a lost link comes back there are no dialogs. A guest has no such link.
  if (!isSignedIn && !useOngoingMeetingStore().isExternalJoin) {
    void engine('meetingSession').leaveServices()
    return
  }
  const { ACTIVE_ORGANIZER, ACTIVE_REGULAR } = LeaveMeetingModalState
  commit('meeting/SET_FIELDS', {
    leaveMeetingModalActive: useParticipantsStore().isOwnLeader ? ACTIVE_ORGANIZER : ACTIVE_REGULAR,
  })
}
