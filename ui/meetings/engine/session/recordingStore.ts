// Whether the meeting is recorded on this computer, and by whom else on theirs.
import { defineStore } from 'pinia'

export const useRecordingStore = defineStore('screenRecording', {
  ends: 'user',
  state: () => ({
    /** Only once a recorder runs. */
    recordingInProgress: false,
    recordingPaused: false,
    /** The uuids of all who record. */
    recordingList: [] as string[],
    showRecordReminderModal: false,
  }),
})
