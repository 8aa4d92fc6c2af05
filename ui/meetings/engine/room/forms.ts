// What the notices of a meeting's rooms hold, by method. Of the media library's own notices, only those that the program
// uses are listed.
import type { Form } from '#ui/foundation/forms.ts'
import type { RoomNotices } from '#ui/meetings/room.wire.ts'

const audio: Form = { flags: ['audio', 'mute', 'talking'], maybeTexts: ['num', 'muted_by'] }

/** What a participant's client says of itself can be anything, or nothing. */
const peer: Form = { texts: ['name'], records: { appData: audio }, lists: { consumers: {} } }

export const joinAnswer: Form = { lists: { peers: peer } }

export const notices: Readonly<Record<keyof RoomNotices, Form>> = {
  newPeer: peer,
  peerClosed: { texts: ['name'] },
  producerClosed: {},
  newConsumer: { texts: ['peerName'] },
  consumerClosed: {},
  consumerPaused: {},
  consumerResumed: {},
  consumerEffectiveProfileChanged: {},
  peerAudioStatus: { texts: ['peerName'], records: { status: audio } },
  updateParticipant: { texts: ['uuid'], numbers: ['role'] },
  recordersList: { textLists: ['recorders'] },
  ssEvent: { texts: ['from'], records: { data: { texts: ['type'], flags: ['enabled'] } } },
  closed: { records: { appData: { maybeTexts: ['reason'] } } },
}
