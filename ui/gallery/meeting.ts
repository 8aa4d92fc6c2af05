// A meeting without servers, for the gallery and the benchmarks: people who move, and talk in turns.
import '#ui/meetings/engine/register.ts'
import { film, type Film } from '#ui/gallery/films.ts'
import { useOngoingMeetingStore } from '#ui/meetings/engine/session/ongoingStore.ts'
import { AudioStates, useOwnSideStore } from '#ui/meetings/engine/session/ownSideStore.ts'
import { useParticipantsStore } from '#ui/meetings/engine/session/participantsStore.ts'
import { MeetingParticipantRole } from '#ui/meetings/meetings.wire.ts'
import { pinia } from '#ui/state/pinia.ts'

const names = [
  'Nora Lindqvist',
  'Priya Raghunathan',
  'Søren Kjærgaard',
  'María José Fernández de la Cruz y Villanueva',
  'Amara Okonkwo',
  '山本 花子',
  'Tomasz Wiśniewski',
  'Оксана Шевченко',
  'ليلى منصور',
  'Helga Brandt',
  'Gülşah Öztürk',
]

const ongoing = useOngoingMeetingStore(pinia)
const ownSide = useOwnSideStore(pinia)
const participants = useParticipantsStore(pinia)

const films = new Map<string, Film>()
const uuidOf = (index: number) => `person-${index}`

export function openMeeting(): void {
  ongoing.$patch({
    meetingData: {
      id: 'gallery',
      uuid: uuidOf(0),
      number: '4711',
      name: 'Gust limits',
      utc_date_time: '2026-03-05 09:00:00',
      join_number: '12',
      dids: [{ did: '+45 70 20 30 40' }],
      host_uuid: uuidOf(0),
      is_public: true,
      vc_ws_url: '',
      vss_ws_url: '',
      ws_sip_url: '',
      xmpp_ws_url: '',
      xmpp_hostname: '',
      xmpp_password: '',
      ice_server_urls: [],
      turn_servers: [],
      avatar_url: '',
      features: ['raiseHand', 'reactions', 'multipleOrganizers'].map((name) => ({ name, enabled: true })),
      join_link: 'https://meet.larkfield.test/meeting/?number=4711',
    },
  })
  ownSide.audioState = AudioStates.AudioJoinSuccess
}

/** Makes the meeting one of so many people. The first is the user, and every fourth has no camera. */
export function seatPeople(count: number): void {
  for (const uuid of participants.participants.keys())
    if (Number(uuid.split('-')[1]) >= count) {
      participants.participants.delete(uuid)
      films.get(uuid)?.stop()
      films.delete(uuid)
    }
  for (let index = participants.participants.size; index < count; index++) addPerson(index)
}

function addPerson(index: number): void {
  const uuid = uuidOf(index)
  const hasCamera = index % 4 !== 3
  if (hasCamera) films.set(uuid, film(index * 47))
  const video = films.get(uuid)?.stream ?? null
  if (index === 0) ownSide.$patch({ ownVideo: video, cameraEnabled: true })
  const turn = Math.floor(index / names.length)
  participants.addOrUpdateParticipant({
    uuid,
    displayName: `${names[index % names.length]}${turn ? ` ${turn + 1}` : ''}`,
    role: index === 0 ? MeetingParticipantRole.ADMINISTRATOR : MeetingParticipantRole.REGULAR,
    internalUser: true,
    presence: { video: hasCamera, audio: true, chat: true },
    audioStatus: { audio: true, mute: index % 3 === 2, talking: false },
    raisedHand: index === 4,
    video,
  })
}

/** Lets one person talk. All others fall silent. */
export function letTalk(index: number): void {
  for (const { uuid, audioStatus } of participants.participants.values()) {
    const talking = uuid === uuidOf(index)
    if (talking !== audioStatus.talking)
      participants.setParticipantAudioStatus(uuid, {
        ...audioStatus,
        mute: audioStatus.mute && !talking,
        talking,
      })
  }
}
