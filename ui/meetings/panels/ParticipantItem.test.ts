// @vitest-environment happy-dom
import '#ui/testing/store.ts'
import '#ui/meetings/engine/register.ts'
import { expect, test } from 'vitest'
import { nextTick } from 'vue'
import { useOngoingMeetingStore } from '#ui/meetings/engine/session/ongoingStore.ts'
import { useParticipantsStore } from '#ui/meetings/engine/session/participantsStore.ts'
import { useRecordingStore } from '#ui/meetings/engine/session/recordingStore.ts'
import ParticipantItem from '#ui/meetings/panels/ParticipantItem.vue'
import { mount } from '#ui/testing/mount.ts'

test('how somebody takes part can be heard, too', async () => {
  useOngoingMeetingStore().$patch({ meetingData: { uuid: 'own', features: [] } })
  const participants = useParticipantsStore()
  participants.addOrUpdateParticipant({ uuid: 'a', presence: { video: true }, hasCamera: true })
  const { root } = mount(ParticipantItem, { participant: participants.getParticipantById('a') })
  const heard = () =>
    [...root.querySelectorAll('.marks [role="img"]')].map((mark) => mark.getAttribute('aria-label'))

  participants.setParticipantAudioStatus('a', { audio: true, mute: false, talking: true })
  useRecordingStore().recordingList = ['a']
  await nextTick()
  expect(heard()).toEqual(['Recording', 'Speaking', 'Camera'])

  participants.setParticipantAudioStatus('a', { audio: true, mute: true, talking: false })
  participants.addOrUpdateParticipant({ uuid: 'a', hasCamera: false })
  useRecordingStore().recordingList = []
  await nextTick()
  expect(heard()).toEqual(['Muted'])
})
