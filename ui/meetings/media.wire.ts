// What travels between the page and the servers of a meeting: of pictures, of shared screens, of sound and of the chat.
import type { MeetingParticipantRole } from '#ui/meetings/meetings.wire.ts'

/** Closes a room's socket for good: the client doesn't come back. */
export const ROOM_CLOSED_FOR_GOOD = 4000

/** How both rooms carry what their library says, and ours beside it. */
export const RoomMethod = { REQUEST: 'mediasoup-request', NOTIFICATION: 'mediasoup-notification' } as const

export interface AudioStatusRecord {
  /** In the sound of the meeting. */
  audio: boolean
  mute: boolean
  talking: boolean
  /** Of somebody who has dialled in. */
  num?: string
  /** The participant who has muted this one. */
  muted_by?: string
}

/** What a peer of a room brings along. */
export interface RoomPeerData extends Partial<AudioStatusRecord> {
  displayName: string
  device?: { flag: string; name: string; version: string }
}

/** By method: what the room of pictures tells beside its library's own notifications. */
export interface VideoRoomNotices {
  peerAudioStatus: { peerName: string; status: AudioStatusRecord }
  updateParticipant: { uuid: string; role: MeetingParticipantRole }
  /** Who records on their own computer. */
  recordersList: { recorders: string[] }
  consumerClosed: { peerName: string }
}

/** Why a room was closed by the server. */
export const END_MEETING = 'end_meeting'

/** Between two participants, through the room of screens. Numbers of buttons: 1 left, 2 middle, 3 right; 0 for none. */
export type ScreenEvent =
  | { type: 'request_control' | 'grant_control' | 'remove_control' | 'kick' }
  | { type: 'shareClipboard'; enabled?: boolean }
  | { type: 'mouse'; x: number; y: number; button: number; pressed: boolean }
  | { type: 'mouse'; wheelX: number; wheelY: number }
  | { type: 'key'; key: number; pressed: 0 | 1 }
  | { type: 'clipboard'; text: string }

/** Users of the meeting's phone server and its conferences are called so, with the participant's id or the meeting's number behind. */
export const MEETING_SIP_PREFIX = 'meeting-'

/** First label of the chat rooms' domain. */
export const JID_DOMAIN_PREFIX = 'muc'

/** Headers of chat messages. The hand's value is one of the two below, or the id of whoever is to lower it. */
export const ReactionHeaderName = 'reaction'
export const RaiseHandHeaderName = 'raise_hand'
export const LowerHandHeaderName = 'lower_hand'

/** The join service answers with it until the organizer is there. */
export const ORGANIZER_IS_MISSING = 412

export interface WaitingMeetingRecord {
  name: string
  description: string
  /** As "2026-03-05 14:30:00". */
  utc_date_time: string
}

/** The join service's path; the number and the e-mail address follow, and `r` in the query. */
export const JOIN_SERVICE_PATH = '/meetings/join-by-number/'
