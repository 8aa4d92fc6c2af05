// @vitest-environment happy-dom
// Where everybody is placed in a recording.
import '#ui/testing/store.ts'
import { beforeEach, expect, test } from 'vitest'
import '#ui/meetings/engine/register.ts'
import { currentScene } from '#ui/meetings/engine/recording/scene.ts'
import { useOngoingMeetingStore } from '#ui/meetings/engine/session/ongoingStore.ts'
import { useOwnSideStore } from '#ui/meetings/engine/session/ownSideStore.ts'
import { useParticipantsStore } from '#ui/meetings/engine/session/participantsStore.ts'
import { useScreensStore } from '#ui/meetings/engine/session/screensStore.ts'
import { useVideoRoomStore } from '#ui/meetings/engine/session/videoRoomStore.ts'
import { commit } from '#ui/state/store.ts'

const participants = useParticipantsStore()

const arrive = (...uuids: string[]) => {
  for (const uuid of uuids)
    participants.addOrUpdateParticipant({ uuid, displayName: uuid, presence: { video: true } })
}
const places = () => currentScene().map(({ label, box }) => [label, box.x, box.y])

beforeEach(() => {
  participants.$reset()
  useScreensStore().$reset()
  commit('meeting/SET_FIELDS', { meetingLayout: 'speaker' })
  useOngoingMeetingStore().meetingData = { uuid: 'Nora', host_uuid: '', features: [] } as never
  arrive('Nora')
})

test('the user and up to three others stand in a strip above whoever speaks', () => {
  expect(places()).toEqual([
    ['Me', 860, 30],
    ['Nora', 0, 145],
  ])
  arrive('Tomasz')
  expect(places()).toEqual([
    ['Me', 757.5, 30],
    ['Tomasz', 962.5, 30],
    ['Tomasz', 0, 145],
  ])
  arrive('Amara', 'Ben', 'Cleo')
  // The others are in the order of the strip as the user has scrolled it, and after it comes the large picture.
  useVideoRoomStore().shown = ['Nora', 'Cleo', 'Amara', 'Ben']
  useOwnSideStore().pinnedParticipant = 'Ben'
  expect(currentScene().map(({ name }) => name)).toEqual(['Nora', 'Cleo', 'Amara', 'Ben', 'Ben'])
})

test('a shared screen is the large picture in each layout, and the only one where the strip is hidden', () => {
  arrive('Tomasz')
  commit('meeting/SET_FIELDS', { meetingLayout: 'grid' })
  expect(places()).toEqual([
    ['Me', 197, 113],
    ['Tomasz', 965, 113],
  ])
  const screen = { id: 'screen' } as never
  useScreensStore().received = screen
  const { hideCarouselOnScreenShare: isHidden } = useOwnSideStore()
  expect([isHidden, currentScene()]).toMatchObject([
    true,
    [{ label: '', film: screen, box: { x: 0, y: 0, width: 1920, height: 1080 } }],
  ])
  const talk = (uuid: string, talking: boolean) =>
    participants.setParticipantAudioStatus(uuid, { audio: true, mute: false, talking })
  talk('Nora', true)
  expect(currentScene()[0]?.label).toBe('Speaking: Nora')
  talk('Tomasz', true)
  expect(currentScene()[0]?.label).toBe('Speaking: Tomasz')
  useOwnSideStore().hideCarouselOnScreenShare = false
  expect(currentScene()).toHaveLength(3)
})

test('a recording shows no picture that stands still, nor what the user does while their shared screen is paused', () => {
  const film = { id: 'film' } as never
  participants.addOrUpdateParticipant({ uuid: 'Tomasz', displayName: 'Tomasz', video: film })
  arrive('Tomasz')
  const [videoRoom, ownSide, screens] = [useVideoRoomStore(), useOwnSideStore(), useScreensStore()]
  const films = () => currentScene().map((cell) => cell.film)
  videoRoom.shown = ['Nora', 'Tomasz']
  expect(films()).toEqual([null, film, film])
  ownSide.incomingVideoEnabled = false
  expect(films()).toEqual([null, null, null])
  ownSide.incomingVideoEnabled = true
  videoRoom.shown = ['Nora']
  expect(films()).toEqual([null, null, null])

  const screen = { id: 'screen' } as never
  ownSide.hideCarouselOnScreenShare = true
  screens.ownShare = screen
  expect(films()).toEqual([screen])
  screens.isOwnSharePaused = true
  expect(films()).toEqual([null])
})
