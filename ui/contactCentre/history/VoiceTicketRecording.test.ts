// @vitest-environment happy-dom
import '#ui/testing/store.ts'
import { expect, test, vi } from 'vitest'
import { fetchFromService } from '#ui/contactCentre/engine/client/service.ts'
import VoiceTicketRecording from '#ui/contactCentre/history/VoiceTicketRecording.vue'
import { mount } from '#ui/testing/mount.ts'

vi.mock('#ui/contactCentre/engine/client/service.ts')

test.each([
  ['empty', { content: '' }, 'The recording is empty.'],
  ['damaged', { content: '<The disk was full>' }, 'The recording could not be loaded.'],
  ['out of reach', new Error('No link'), 'The recording could not be loaded.'],
])('a recording that is %s says so in place of the player', async (_, answer, text) => {
  vi.mocked(fetchFromService).mockImplementation(() =>
    answer instanceof Error ? Promise.reject(answer) : Promise.resolve(answer as never),
  )
  mount(VoiceTicketRecording, { recordingId: '7' })
  await vi.waitFor(() => expect(document.querySelector('[role=alert]')?.textContent).toBe(text))
})
