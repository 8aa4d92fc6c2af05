// Whether the meeting is recorded on this computer, and by whom else on theirs.
import { defineStore } from 'pinia'
import { useParticipantsStore } from '#ui/meetings/engine/session/participantsStore.ts'

export const useRecordingStore = defineStore('screenRecording', {
  ends: 'user',
  state: () => ({
    /** Only once a recorder runs. */
    recordingInProgress: false,
    recordingPaused: false,
    /** The uuids of all who record, as the room has it. */
    recordingList: [] as string[],
    showRecordReminderModal: false,
  }),
  getters: {
    /**
     * The uuids of all who record now. Of the recording on this device the room knows no pause, nor anything while the link
     * is lost; the user may have another device.
     */
    recorders({ recordingInProgress, recordingPaused, recordingList }): string[] {
      if (!recordingInProgress) return recordingList
      const { ownUuid } = useParticipantsStore()
      const others = recordingList.filter((uuid) => uuid !== ownUuid)
      return recordingPaused ? others : [...others, ownUuid]
    },
  },
})
