// What the session needs of meetings.

export interface Meetings {
  /** The user is a guest who joined the current meeting by its number or link. */
  getIsExternalJoin(): boolean
  /** Leaves the meeting that the user is in, if any. */
  leaveServices(): unknown
  clearMeetingInvites(): unknown
  /** The screen or window that the user wants to share. */
  readonly selectedSource?: { readonly id?: string } | null
  /** Forgets all meetings and closes the link to the meeting server. */
  cleanup(): unknown
}
