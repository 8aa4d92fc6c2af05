// What the program needs of the meeting that the user is in. It is there on a guest's page, too.
import type { OngoingMeetingData } from '#ui/meetings/meetings.wire.ts'

/**
 * Which devices are on when somebody joins, as they chose on the page before this meeting. Without a choice, both are off. It
 * is read as late as possible: whoever waits for the meeting may change their mind.
 */
export interface JoinChoice {
  readonly camera: boolean
  readonly microphone: boolean
}

export interface JoiningGuest {
  meetingNumber: string
  email: string
  displayName: string
  /** As a data address. */
  picture?: string
  choice: JoinChoice
}

export interface MeetingSession {
  readonly isInMeeting: boolean
  /** The meeting that the user is in. */
  readonly meetingData: OngoingMeetingData | null
  /** The screen or window that the user wants to share. */
  readonly selectedSource: { readonly id: string } | null
  /** The user is a guest who joined the current meeting by its number or link. */
  getIsExternalJoin(): boolean
  /** Joins with what the meeting server answered. */
  initialize(reply: { response: { payload: OngoingMeetingData } }, choice?: JoinChoice): void
  /**
   * Joins as a guest, who has no link to the meeting server. If that fails, the store of the ongoing meeting says why. Once the
   * signal is aborted, nothing more is started.
   */
  initializeWithUrl(guest: JoiningGuest, signal: AbortSignal): Promise<void>
  updateOngoingMeetingData(data: OngoingMeetingData): void
  /** Leaves if that is the user's meeting. */
  handleMeetingEnded(id: string): void
  /** Leaves a meeting that the user has ended for all. */
  endMeeting(): void
  leaveServices(): Promise<void>
  /** Says whose pictures are in view: the others are not received. */
  show(uuids: readonly string[]): void
  /**
   * A phone call or a voice message takes the sound, or leaves it to the meeting again, with the microphone muted. A call on
   * another phone takes only the microphone.
   */
  yieldSound(isTaken: boolean): void
}
