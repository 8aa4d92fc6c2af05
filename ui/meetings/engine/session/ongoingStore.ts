// The meeting that the user is in, and what the screens around it have open.
import { defineStore } from 'pinia'
import type { WaitingMeetingRecord } from '#ui/meetings/media.wire.ts'
import type { MeetingParticipantRecord, OngoingMeetingData } from '#ui/meetings/meetings.wire.ts'

export type MeetingPanel = 'chat' | 'participants' | 'statistics'

export const useOngoingMeetingStore = defineStore('ongoingmeeting', {
  ends: 'user',
  state: () => ({
    /** Null while the user is in no meeting. A guest's stays for the page that tells how it ended. */
    meetingData: null as OngoingMeetingData | null,
    /** The user is in it as a guest, without a link to the meeting server. */
    isExternalJoin: false,
    /** Why a guest can't join: 412 while the organizer isn't there yet, 0 where no answer came. */
    errorDescription: null as { status: number; message: string; meeting?: WaitingMeetingRecord } | null,
    meetingLeftOrEnded: '' as 'left' | 'ended' | '',
    /** Beside the meeting, also after a while in the small window. */
    openPanel: null as MeetingPanel | null,
    /** The panel of participants asks whom to invite. */
    isInviting: false,
    /** Whom the user has picked to be invited: by extension, and by e-mail address. */
    pickedColleagues: [] as string[],
    pickedAddresses: [] as string[],
    /** Who was invited during this meeting and hasn't come yet. */
    invited: [] as MeetingParticipantRecord[],
    /** By extension: who was invited a second time. */
    reinvited: [] as string[],
  }),
  getters: {
    isInMeeting: ({ meetingData, meetingLeftOrEnded }): boolean =>
      meetingData !== null && meetingLeftOrEnded === '',
    organizerUuid: ({ meetingData }): string => meetingData?.host_uuid ?? '',
    /** Of this meeting: "raiseHand", "multipleOrganizers" or "reactions". */
    hasFeature:
      ({ meetingData }) =>
      (wanted: string): boolean =>
        meetingData?.features?.some(({ name, enabled }) => name === wanted && enabled) ?? false,
  },
})
