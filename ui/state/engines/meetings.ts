// What the session and the shell need of the meeting service.

export interface Meetings {
  /** Opens the link to the meeting server, which then stays open until the session ends. */
  initialize(): Promise<void>
  /** Leaves the meeting that the user is in, if any. */
  leaveServices(): Promise<void>
  clearMeetingInvites(): void
}
