// What the `meeting` module of the store holds.
import { shallowReactive } from 'vue'
import type { RouteLocationNormalized } from 'vue-router'
import type { MeetingParticipantRecord } from '#ui/meetings/meetings.wire.ts'
import type { Meeting } from '#ui/meetings/records/meeting.ts'
import { newRecurrence } from '#ui/meetings/records/recurrence.ts'
import { newScheduledMeeting, type ScheduledMeeting } from '#ui/meetings/records/scheduleForm.ts'
import { SocketState } from '#ui/state/session/socket.ts'

export const LeaveMeetingModalState = {
  INACTIVE: 'INACTIVE',
  ACTIVE_ORGANIZER: 'ACTIVE_ORGANIZER',
  ACTIVE_REGULAR: 'ACTIVE_REGULAR',
} as const
export type LeaveMeetingModalState = (typeof LeaveMeetingModalState)[keyof typeof LeaveMeetingModalState]

export type MeetingLayout = 'speaker' | 'speaker-while-screensharing' | 'grid'

/** What a meeting was when its edit began: only what differs from it is sent. */
export interface MeetingEdit {
  /** The occurrence's or, for all of them, the series'. */
  id: string
  meeting: Meeting
  form: ScheduledMeeting
  people: MeetingParticipantRecord[]
}

export type MeetingsKind = 'scheduled' | 'previous'

export const meetingState = () => ({
  socketState: SocketState.DISCONNECTED as SocketState,
  /** The server can't be reached. */
  connectionError: false,
  /** The server has refused the login. */
  authorizationError: false,
  /** The server has let the user in once: what it gave stays while the link is lost. */
  wasLoggedIn: false,
  calendarURI: '',
  multipleOrganizersEnabled: false,
  chatHistoryEnabled: false,
  reinviteParticipantsEnabled: false,

  /** All that are known, by id. They are replaced, never changed, so nothing deeper is watched. */
  meetings: shallowReactive(new Map<string, Meeting>()),
  /** By it a meeting that nobody started passes from one list to the other. */
  now: 0,
  scheduledFetched: false,
  previousFetched: false,
  /** The server has no more of them. */
  allScheduledFetched: false,
  allPreviousFetched: false,
  /** Why a list can't be shown, in the server's words. */
  listErrors: { scheduled: '', previous: '' } as Record<MeetingsKind, string>,
  selectedMeetingId: '',
  /** The ids of those to which the user was invited and hasn't answered. */
  meetingInvitations: [] as string[],

  requestingCreateMeeting: false,
  requestingScheduleMeeting: false,
  requestingEditMeeting: false,
  requestingEndMeeting: false,
  requestingStartMeetingId: '',

  /** Who is asked to the meeting that begins at once. */
  creatingParticipants: [] as MeetingParticipantRecord[],
  schedulingParticipants: [] as MeetingParticipantRecord[],
  /** The address that is being typed for a guest; whoever sends the form means them, too. */
  typedGuests: { creatingParticipants: '', schedulingParticipants: '' },
  scheduledMeetingForm: newScheduledMeeting(),
  recurringMeetingForm: newRecurrence(),
  /** Null while the form is for a new meeting. */
  editedMeeting: null as MeetingEdit | null,

  meetingInviteLink: '',
  resourceId: crypto.randomUUID() as string,
  meetingLayout: 'speaker' as MeetingLayout,
  /** Who of the others comes first in the strip above the speaker. */
  startParticipantIndex: 0,
  leaveMeetingModalActive: LeaveMeetingModalState.INACTIVE as LeaveMeetingModalState,
  screenShareModalActive: false,
  backgroundEffectsModalActive: false,
  meetingShortcutsEnabled: false,
  /** Where the user was before the meeting took the whole page. */
  preExpandRoute: null as RouteLocationNormalized | null,
})

export type MeetingState = ReturnType<typeof meetingState>
