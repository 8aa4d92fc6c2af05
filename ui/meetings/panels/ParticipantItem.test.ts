// @vitest-environment happy-dom
import '#ui/testing/store.ts'
import '#ui/meetings/engine/register.ts'
import { expect, test } from 'vitest'
import { nextTick } from 'vue'
import { useOngoingMeetingStore } from '#ui/meetings/engine/session/ongoingStore.ts'
import { useParticipantsStore } from '#ui/meetings/engine/session/participantsStore.ts'
import { useRecordingStore } from '#ui/meetings/engine/session/recordingStore.ts'
import { MeetingParticipantRole as Role } from '#ui/meetings/meetings.wire.ts'
import ParticipantItem from '#ui/meetings/panels/ParticipantItem.vue'
import { Contact } from '#ui/state/directory/contact.ts'
import { commit } from '#ui/state/store.ts'
import { mount } from '#ui/testing/mount.ts'

test('an extension or an address tells people of one name apart, and stands beside nobody else', () => {
  useOngoingMeetingStore().$patch({ meetingData: { uuid: 'own', features: [] } })
  commit(
    'SET_CONTACTS',
    ['101', '102'].map((extension) => new Contact({ name: 'Ada Bell', extension })),
  )
  const participants = useParticipantsStore()
  participants.addListed([
    { uuid: 'a', extension: '102', role: Role.REGULAR },
    { uuid: 'b', name: 'Bo Lind', email: 'bo@kite.example', role: Role.REGULAR },
    { uuid: 'c', name: 'bo lind', email: 'lind@kite.example', role: Role.REGULAR },
    { uuid: 'd', name: 'Cy Dahl', email: 'cy@kite.example', role: Role.REGULAR },
  ])
  const rows = participants.listed.map(
    (participant) => mount(ParticipantItem, { participant }).root.querySelector('.row-lines')?.textContent,
  )
  expect(rows).toEqual([
    'Ada Bell(102)Not present',
    'Bo Lindbo@kite.example, Not present',
    'bo lindlind@kite.example, Not present',
    'Cy DahlNot present',
  ])
})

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
