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
  /** The id of the occurrence or, where all occurrences are edited, of the series. */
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
  /** The server has accepted the login once: what it gave stays while the link is lost. */
  wasLoggedIn: false,
  calendarURI: '',
  multipleOrganizersEnabled: false,
  chatHistoryEnabled: false,
  reinviteParticipantsEnabled: false,

  /** All meetings that are known, by id. Their records are replaced, never changed, so nothing deeper is watched. */
  meetings: shallowReactive(new Map<string, Meeting>()),
  /** The PBX's time, renewed each minute: by it a meeting that nobody started passes from one list to the other. */
  now: 0,
  scheduledFetched: false,
  previousFetched: false,
  /** Whether the server has no more meetings than those in the list. */
  allScheduledFetched: false,
  allPreviousFetched: false,
  /** Why a list can't be shown, in the server's words. */
  listErrors: { scheduled: '', previous: '' } as Record<MeetingsKind, string>,
  selectedMeetingId: '',
  /** The ids of the meetings to which the user was invited and hasn't answered. */
  meetingInvitations: [] as string[],

  requestingCreateMeeting: false,
  requestingScheduleMeeting: false,
  requestingEditMeeting: false,
  requestingEndMeeting: false,
  requestingStartMeetingId: '',

  /** Who is asked to the meeting that begins at once. */
  creatingParticipants: [] as MeetingParticipantRecord[],
  schedulingParticipants: [] as MeetingParticipantRecord[],
  /** The address that is being typed for a guest. Sending the form invites this guest, too. */
  typedGuests: { creatingParticipants: '', schedulingParticipants: '' },
  scheduledMeetingForm: newScheduledMeeting(),
  recurringMeetingForm: newRecurrence(),
  /** Null while the form is for a new meeting. */
  editedMeeting: null as MeetingEdit | null,

  meetingInviteLink: '',
  resourceId: crypto.randomUUID() as string,
  meetingLayout: 'speaker' as MeetingLayout,
  /** The index of the first person in the strip above the speaker, which the user can scroll. */
  startParticipantIndex: 0,
  leaveMeetingModalActive: LeaveMeetingModalState.INACTIVE as LeaveMeetingModalState,
  screenShareModalActive: false,
  backgroundEffectsModalActive: false,
  meetingShortcutsEnabled: false,
  /** Where the user was before the meeting took the whole page. */
  preExpandRoute: null as RouteLocationNormalized | null,
})

export type MeetingState = ReturnType<typeof meetingState>
