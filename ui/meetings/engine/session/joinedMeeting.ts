// What the engines of a meeting's pictures, sound, chat, screens and recording are told when the user joins.
import type { OngoingMeetingData } from '#ui/meetings/meetings.wire.ts'

export interface JoinedMeeting {
  readonly data: OngoingMeetingData
  readonly displayName: string
  /** From the data; a colleague's sound goes without them. */
  readonly iceServers: RTCIceServer[]
  /** The user is a guest, without a link to the meeting server. */
  readonly isExternal: boolean
  /** As the user chose before. It opens once, as soon as the sound is there, and not during a phone call. */
  readonly isMicrophoneWanted: boolean
  /**
   * Ends as soon as the user leaves, right before `leave()`. Whatever was being opened and arrives later is closed: each
   * `await` is followed by a look at it.
   */
  readonly signal: AbortSignal
}

/** One of the five. What it throws is logged, and stops no other. */
export interface MeetingEngine {
  join(meeting: JoinedMeeting): unknown
  /**
   * Devices are free when it returns; it resolves once the others know, and what was recorded is saved. It can come at any
   * moment of joining.
   */
  leave(): unknown
  /** A phone call or a voice message takes the sound, and gives it back once none is left. */
  yieldSound?(isTaken: boolean): void
  /** The computer sleeps. Nothing leaves it any more, nor is recorded, until the user says so again. */
  rest?(): void
}
