// @vitest-environment happy-dom
// Where the browser's Back, a reload and a typed address lead a guest.
import '#ui/testing/store.ts'
import { expect, test, vi } from 'vitest'
import { meeting } from '#ui/meetings/engine/meeting.store.ts'
import { useOngoingMeetingStore } from '#ui/meetings/engine/session/ongoingStore.ts'
import { createMeetingRouter } from '#ui/meetings/guest/meetingRouter.ts'
import { waitedFor } from '#ui/meetings/guest/waitedFor.ts'
import { addModule, store } from '#ui/state/store.ts'

vi.mock('#ui/meetings/guest/ExternalPreJoin.vue', () => ({ default: {} }))
vi.mock('#ui/meetings/guest/WaitingPage.vue', () => ({ default: {} }))
vi.mock('#ui/meetings/guest/EndOrLeavePage.vue', () => ({ default: {} }))
vi.mock('#ui/meetings/live/InMeetingView.vue', () => ({ default: {} }))
addModule('meeting', meeting)

test('no page opens that has nothing to show, and nobody leaves a meeting without being asked', async () => {
  const ongoing = useOngoingMeetingStore()
  const router = createMeetingRouter()
  async function open(path: string) {
    await router.push(path)
    return router.currentRoute.value.path
  }
  for (const path of ['/live', '/wait', '/end', '/anything']) expect(await open(path), path).toBe('/')
  waitedFor.value = { name: 'Pier 3', utc_date_time: '' }
  expect(await open('/wait')).toBe('/wait')

  ongoing.$patch({ meetingData: { features: [] }, isExternalJoin: true })
  expect(await open('/live')).toBe('/live')
  expect(await open('/')).toBe('/live')
  expect(store.state.meeting.leaveMeetingModalActive).toBe('ACTIVE_REGULAR')

  ongoing.meetingLeftOrEnded = 'left'
  expect(await open('/end')).toBe('/end')
  expect(await open('/live')).toBe('/')
})
