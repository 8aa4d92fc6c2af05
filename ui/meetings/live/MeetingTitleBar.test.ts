// @vitest-environment happy-dom
import '#ui/testing/store.ts'
import '#ui/meetings/engine/register.ts'
import { expect, test, vi } from 'vitest'
import { useRecordingStore } from '#ui/meetings/engine/session/recordingStore.ts'
import MeetingTitleBar from '#ui/meetings/live/MeetingTitleBar.vue'
import { mount } from '#ui/testing/mount.ts'

test('a recording that begins is told to those who can’t see its mark', async () => {
  const { root } = mount(MeetingTitleBar)
  // Screen readers tell only what comes into a status that is there already.
  const status = root.querySelector('[role="status"]')
  useRecordingStore().recordingList = ['somebody']
  await vi.waitFor(() => expect(status?.textContent).toBe('Recording (1)'), 2000)
})
