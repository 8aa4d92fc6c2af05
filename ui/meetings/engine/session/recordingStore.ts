// Whether the meeting is recorded on this computer, and which others record it on theirs.
import { defineStore } from 'pinia'
import { useParticipantsStore } from '#ui/meetings/engine/session/participantsStore.ts'

export const useRecordingStore = defineStore('screenRecording', {
  ends: 'user',
  state: () => ({
    /** True only while a recorder runs. */
    recordingInProgress: false,
    recordingPaused: false,
    /** The uuids of all who record, as the room tells it. */
    recordingList: [] as string[],
    showRecordReminderModal: false,
  }),
  getters: {
    /**
     * The uuids of all who record right now. While this device records, its own state counts for the user, since the room
     * knows nothing of a pause, nor of changes while the link is lost. Otherwise the room's list counts: the user may
     * record on another device.
     */
    recorders({ recordingInProgress, recordingPaused, recordingList }): string[] {
      if (!recordingInProgress) return recordingList
      const { ownUuid } = useParticipantsStore()
      const others = recordingList.filter((uuid) => uuid !== ownUuid)
      return recordingPaused ? others : [...others, ownUuid]
    },
  },
})
