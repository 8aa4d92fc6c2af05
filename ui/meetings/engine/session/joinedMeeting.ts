// What the engines of a meeting's pictures, sound, chat, screens and recording are told when the user joins.
import type { OngoingMeetingData } from '#ui/meetings/meetings.wire.ts'

export interface JoinedMeeting {
  readonly data: OngoingMeetingData
  readonly displayName: string
  /** The servers named in the data. A colleague's sound doesn't wait for them. */
  readonly iceServers: RTCIceServer[]
  /** Whether the user is a guest, without a link to the meeting server. */
  readonly isExternal: boolean
  /**
   * Whether the user wants the microphone on. It opens once, as soon as the sound is there, and not during a phone call.
   */
  readonly isMicrophoneWanted: boolean
  /**
   * Ends as soon as the user leaves, right before `leave()`. Whatever is being opened then has to be closed when it
   * arrives, so the engines look at this after each `await`.
   */
  readonly signal: AbortSignal
}

/** One of the five parts that carry a meeting. An error that it throws is logged, and stops no other part. */
export interface MeetingEngine {
  join(meeting: JoinedMeeting): unknown
  /**
   * Leaves the meeting. Devices are free when it returns. It resolves once the others know, and what was recorded is
   * saved. It can be called at any moment of joining.
   */
  leave(): unknown
  /** Called when a phone call or a voice message takes the sound, and when none is left that needs it. */
  yieldSound?(isTaken: boolean): void
  /**
   * Called when the computer sleeps. From then on nothing leaves it, nor is recorded, until the user switches it on again.
   */
  rest?(): void
}
