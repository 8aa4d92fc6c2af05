// What travels between the page and the servers of a meeting, which are those for pictures, shared screens, sound and
// chat.
import type { MeetingParticipantRole } from '#ui/meetings/meetings.wire.ts'

/** The code with which the server closes a room's socket for good: the client doesn't come back. */
export const ROOM_CLOSED_FOR_GOOD = 4000

/** The methods by which both rooms carry requests and notices, those of their media library and the program's own. */
export const RoomMethod = { REQUEST: 'mediasoup-request', NOTIFICATION: 'mediasoup-notification' } as const

export interface AudioStatusRecord {
  /** Whether this person has joined the meeting's sound. */
  audio: boolean
  mute: boolean
  talking: boolean
  /** The phone number of somebody who has dialled in. */
  num?: string
  /** The participant who has muted this one. */
  muted_by?: string
}

/** What a room knows of a participant, from their own client. */
export interface RoomPeerData extends Partial<AudioStatusRecord> {
  displayName: string
  device?: { flag: string; name: string; version: string }
}

/** By method: the notices of the room of pictures that aren't its media library's own. */
export interface VideoRoomNotices {
  peerAudioStatus: { peerName: string; status: AudioStatusRecord }
  updateParticipant: { uuid: string; role: MeetingParticipantRole }
  /** The uuids of those who record on their own computer. */
  recordersList: { recorders: string[] }
  consumerClosed: { peerName: string }
}

/** The reason that the server gives when it closes a room because the meeting has ended. */
export const END_MEETING = 'end_meeting'

/**
 * An event from one participant to another, sent through the room of shared screens. Mouse buttons are numbers: 1 left, 2
 * middle, 3 right, and 0 for none.
 */
export type ScreenEvent =
  | { type: 'request_control' | 'grant_control' | 'remove_control' | 'kick' }
  | { type: 'shareClipboard'; enabled?: boolean }
  | { type: 'mouse'; x: number; y: number; button: number; pressed: boolean }
  | { type: 'mouse'; wheelX: number; wheelY: number }
  | { type: 'key'; key: number; pressed: 0 | 1 }
  | { type: 'clipboard'; text: string }

/**
 * Begins the names of users and conferences on the meeting's phone server. Behind it stands the participant's uuid or the
 * meeting's number.
 */
export const MEETING_SIP_PREFIX = 'meeting-'

/** The first label in the domain of the chat rooms. */
export const JID_DOMAIN_PREFIX = 'muc'

/**
 * The names of the headers in chat messages. The value of `raise_hand` is one of the two names below, or the uuid of
 * whoever is to lower their hand.
 */
export const ReactionHeaderName = 'reaction'
export const RaiseHandHeaderName = 'raise_hand'
export const LowerHandHeaderName = 'lower_hand'

/** The status with which the join service answers until the organizer is there. */
export const ORGANIZER_IS_MISSING = 412

export interface WaitingMeetingRecord {
  name: string
  description: string
  /** A time like "2026-03-05 14:30:00", in UTC. */
  utc_date_time: string
}

/** The join service's path; the number and the e-mail address follow, and `r` in the query. */
export const JOIN_SERVICE_PATH = '/meetings/join-by-number/'
