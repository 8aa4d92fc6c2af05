import '#ui/testing/store.ts'
import { expect, test, vi } from 'vitest'
import { meeting } from '#ui/meetings/engine/meeting.store.ts'
import { useOngoingMeetingStore } from '#ui/meetings/engine/session/ongoingStore.ts'
import { askToLeave } from '#ui/meetings/live/askToLeave.ts'
import { registerEngine } from '#ui/state/engines/engines.ts'
import { addModule, store } from '#ui/state/store.ts'

addModule('meeting', meeting)

test('a colleague can leave while the link is lost, when nothing shows the question', () => {
  const leaveServices = vi.fn(() => Promise.resolve())
  registerEngine('meetingSession', { leaveServices } as never)
  askToLeave()
  expect(leaveServices).toHaveBeenCalledOnce()
  // A guest never has a link to the PBX, and is asked all the same.
  useOngoingMeetingStore().isExternalJoin = true
  askToLeave()
  expect(leaveServices).toHaveBeenCalledOnce()
  expect(store.state.meeting.leaveMeetingModalActive).toBe('ACTIVE_REGULAR')
})
