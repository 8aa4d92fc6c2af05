// What the room of pictures may change about the people in a meeting, and what it may not.
import '#ui/testing/store.ts'
import { beforeEach, expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import '#ui/meetings/engine/register.ts'
import { toast } from '#ui/kit/feedback/toast.ts'
import { muteAudio } from '#ui/meetings/engine/audio/index.ts'
import type { JoinedMeeting } from '#ui/meetings/engine/session/joinedMeeting.ts'
import { useOngoingMeetingStore } from '#ui/meetings/engine/session/ongoingStore.ts'
import { useOwnSideStore } from '#ui/meetings/engine/session/ownSideStore.ts'
import { useParticipantsStore } from '#ui/meetings/engine/session/participantsStore.ts'
import { join, leave } from '#ui/meetings/engine/video/index.ts'
import { followNames, people } from '#ui/meetings/engine/video/people.ts'
import { MeetingParticipantRole as Role } from '#ui/meetings/meetings.wire.ts'
import { Contact } from '#ui/state/directory/contact.ts'
import { ContactsContainer } from '#ui/state/directory/contactsContainer.ts'
import { commit } from '#ui/state/store.ts'

vi.mock('#ui/meetings/engine/audio/index.ts', () => ({ muteAudio: vi.fn() }))
vi.mock('#ui/meetings/engine/room/mediaRoom.ts', () => ({
  MediaRoom: class {
    tell = () => Promise.reject(new Error('The room has no link'))
    leave = () => {}
  },
}))
const told = vi.spyOn(toast, 'info')

const participants = useParticipantsStore()
const find = (uuid: string) => participants.participants.get(uuid)!

beforeEach(() => {
  useOngoingMeetingStore().meetingData = { id: '1', uuid: 'own', host_uuid: 'host', features: [] } as never
  participants.$reset()
  participants.addOrUpdateParticipant({ uuid: 'own', displayName: 'Nora', internalUser: true })
})

test('the name that somebody brings along counts only where no better one is known', () => {
  const known = { ann: 'Ann Holt', ben: 'ben@shop.test', cleo: 'cleo' }
  for (const [uuid, displayName] of Object.entries(known))
    participants.addOrUpdateParticipant({ uuid, displayName })
  for (const uuid of ['ann', 'ben', 'cleo', 'dan'])
    people.came(uuid, { displayName: `${uuid}’s own`, talking: uuid === 'dan' })
  expect(['ann', 'ben', 'cleo', 'dan'].map((uuid) => find(uuid).displayName)).toEqual([
    'Ann Holt',
    'ben’s own',
    'cleo’s own',
    'dan’s own',
  ])
  expect(participants.speakers[0]?.uuid).toBe('dan')
})

test('the meeting’s mixer is nobody, and a colleague of such a name is somebody as soon as the meeting knows them', async () => {
  const stop = followNames()
  const name = 'meeting-room Berlin'
  participants.addOrUpdateParticipant({ uuid: 'early', displayName: name })
  for (const uuid of ['early', 'late', 'mixer']) people.came(uuid, { displayName: name })
  const here = () => participants.present.map(({ uuid }) => uuid)
  expect(here()).toEqual(['early'])
  participants.addOrUpdateParticipant({ uuid: 'late', displayName: name })
  await nextTick()
  people.went('mixer')
  expect([here(), find('mixer')]).toEqual([['early', 'late'], undefined])
  stop()
})

test('whoever came while the directory was away is told from a colleague, and a colleague from a guest, once it is back', async () => {
  const stop = followNames()
  participants.addListed([
    { uuid: 'guest', name: 'Zoe  Muller', email: 'x@shop.test', role: Role.REGULAR },
    { uuid: 'zoe', name: 'Zoë Müller', extension: '102', role: Role.REGULAR },
  ])
  commit('SET_FIELDS', {
    contacts: new ContactsContainer([new Contact({ extension: '102', name: 'Zoë Müller' })]),
  })
  await nextTick()
  expect([find('guest').displayName, find('zoe').internalUser]).toEqual([
    'Zoe  Muller (External participant)',
    true,
  ])
  stop()
})

test('whoever has stopped talking while the link was lost, or is gone, makes way for who talks now', () => {
  for (const uuid of ['ann', 'ben', 'cleo'])
    people.came(uuid, { displayName: uuid, talking: uuid !== 'cleo' })
  people.came('ann', { displayName: 'ann' })
  people.went('ben')
  people.takers.peerAudioStatus?.({
    peerName: 'cleo',
    status: { audio: true, mute: false, talking: true },
  })
  expect(participants.speakers[0]?.uuid).toBe('cleo')
})

test('only another person’s hand on the own microphone mutes it, and is told', () => {
  const status = { audio: true, mute: true, talking: false }
  people.takers.peerAudioStatus?.({ peerName: 'ann', status: { ...status, muted_by: 'host' } })
  people.takers.peerAudioStatus?.({ peerName: 'own', status: { ...status, muted_by: 'own' } })
  expect([vi.mocked(muteAudio).mock.calls.length, told.mock.calls.length]).toEqual([0, 0])
  people.takers.peerAudioStatus?.({ peerName: 'own', status: { ...status, muted_by: 'host' } })
  expect([vi.mocked(muteAudio).mock.calls.length, told.mock.calls.length]).toEqual([1, 1])
})

test('the user is shown muted at once, also while the room is out of reach', () => {
  const ownSide = useOwnSideStore()
  ownSide.microphoneEnabled = true
  people.takers.peerAudioStatus?.({
    peerName: 'own',
    status: { audio: true, mute: false, talking: true },
  })
  join({ data: { id: '1', uuid: 'own', vc_ws_url: '' } } as JoinedMeeting)
  ownSide.microphoneEnabled = false
  leave()
  expect(find('own').audioStatus).toEqual({ audio: true, mute: true, talking: false })
})

test('without co-organizers nobody’s role changes', () => {
  people.came('ann', { displayName: 'Ann' })
  people.takers.updateParticipant?.({ uuid: 'ann', role: Role.ADMINISTRATOR })
  expect(find('ann').role).toBe(Role.REGULAR)
})
