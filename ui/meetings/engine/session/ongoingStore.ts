// The meeting that the user is in, and what the screens around it have open.
import { defineStore } from 'pinia'
import type { WaitingMeetingRecord } from '#ui/meetings/media.wire.ts'
import type { MeetingParticipantRecord, OngoingMeetingData } from '#ui/meetings/meetings.wire.ts'

export type MeetingPanel = 'chat' | 'participants' | 'statistics'

export const useOngoingMeetingStore = defineStore('ongoingmeeting', {
  ends: 'user',
  state: () => ({
    /** Null while the user is in no meeting. For a guest it stays until the end, since the last page names the meeting. */
    meetingData: null as OngoingMeetingData | null,
    /** Whether the user is in the meeting as a guest, without a link to the meeting server. */
    isExternalJoin: false,
    /** Why a guest can't join: 412 while the organizer isn't there yet, 0 where no answer came. */
    errorDescription: null as { status: number; message: string; meeting?: WaitingMeetingRecord } | null,
    meetingLeftOrEnded: '' as 'left' | 'ended' | '',
    /** The panel beside the meeting. It is open again after the meeting was in the small window. */
    openPanel: null as MeetingPanel | null,
    /** Whether the panel of participants shows the form that invites others. */
    isInviting: false,
    /** The extensions and e-mail addresses of those whom the user has picked to be invited. */
    pickedColleagues: [] as string[],
    pickedAddresses: [] as string[],
    /** Those who were invited during this meeting and haven't come yet. */
    invited: [] as MeetingParticipantRecord[],
    /** The extensions of those who were invited a second time. */
    reinvited: [] as string[],
  }),
  getters: {
    isInMeeting: ({ meetingData, meetingLeftOrEnded }): boolean =>
      meetingData !== null && meetingLeftOrEnded === '',
    organizerUuid: ({ meetingData }): string => meetingData?.host_uuid ?? '',
    /** Whether this meeting has a feature: "raiseHand", "multipleOrganizers" or "reactions". */
    hasFeature:
      ({ meetingData }) =>
      (wanted: string): boolean =>
        meetingData?.features?.some(({ name, enabled }) => name === wanted && enabled) ?? false,
  },
})
