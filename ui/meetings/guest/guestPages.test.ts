// @vitest-environment happy-dom
// What the guests' pages do by themselves.
import '#ui/testing/store.ts'
import { beforeEach, expect, test, vi } from 'vitest'
import { meeting } from '#ui/meetings/engine/meeting.store.ts'
import { useOngoingMeetingStore } from '#ui/meetings/engine/session/ongoingStore.ts'
import { useOwnSideStore } from '#ui/meetings/engine/session/ownSideStore.ts'
import ExternalPreJoin from '#ui/meetings/guest/ExternalPreJoin.vue'
import { readJoinSettings, saveJoinSettings } from '#ui/meetings/guest/joinSettings.ts'
import WaitingPage from '#ui/meetings/guest/WaitingPage.vue'
import { registerEngine } from '#ui/state/engines/engines.ts'
import { addModule } from '#ui/state/store.ts'
import { mount } from '#ui/testing/mount.ts'

vi.mock('vue-router', () => ({ useRouter: () => ({ replace: async () => {}, push: async () => {} }) }))
vi.mock('#ui/meetings/guest/ExternalHeader.vue', () => ({ default: () => null }))

addModule('meeting', meeting)
const initializeWithUrl = vi.fn(() => Promise.resolve())
registerEngine('meetingSession', { initializeWithUrl, isInMeeting: false } as never)
const getUserMedia = vi.fn(() => Promise.reject(new DOMException('', 'NotFoundError')))
Object.defineProperty(navigator, 'mediaDevices', {
  value: { getUserMedia, enumerateDevices: () => Promise.resolve([]), addEventListener() {} },
})

const remembered = {
  ...readJoinSettings(),
  meetingDetails: { meetingNumber: '4711', email: 'oliver@guests.example', displayName: 'Oliver' },
  rememberCameraEnabled: true,
}
beforeEach(() => saveJoinSettings({ ...remembered, videoEffectToRemember: 'blur' }))

test('whoever reloads the waiting page still comes with the background that they chose', () => {
  mount(WaitingPage)
  expect(useOwnSideStore().videoBackgroundEffect).toBe('blur')
})

test('a link that joins by itself opens neither camera nor microphone', async () => {
  history.replaceState({}, '', '#?number=4711&autoJoin=true')
  initializeWithUrl.mockImplementation(() => {
    useOngoingMeetingStore().meetingData = { features: [] } as never
    return Promise.resolve()
  })
  mount(ExternalPreJoin)
  await vi.waitFor(() => expect(initializeWithUrl).toHaveBeenCalledOnce())
  await new Promise((resolve) => setTimeout(resolve))
  expect(getUserMedia).not.toHaveBeenCalled()
  expect(readJoinSettings()).toMatchObject({ rememberCameraEnabled: false, rememberMicrophoneEnabled: false })
})
