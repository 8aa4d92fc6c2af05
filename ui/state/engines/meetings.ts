// What the session and the shell need of the meeting service.

export interface Meetings {
  /** Leaves the meeting that the user is in, if any. */
  leaveServices(): Promise<void>
  clearMeetingInvites(): void
  /** Forgets all meetings and closes the link to the meeting server. */
  cleanup(): void
}
