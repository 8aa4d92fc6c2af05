// Who is in the room of pictures, and what it tells of them.
import { t } from '#ui/foundation/internationalisation.ts'
import { toast } from '#ui/kit/feedback/toast.ts'
import { muteAudio } from '#ui/meetings/engine/audio/index.ts'
import type { RoomListener } from '#ui/meetings/engine/room/mediaRoom.ts'
import { useOngoingMeetingStore } from '#ui/meetings/engine/session/ongoingStore.ts'
import { useOwnSideStore } from '#ui/meetings/engine/session/ownSideStore.ts'
import { isNamed, useParticipantsStore } from '#ui/meetings/engine/session/participantsStore.ts'
import { useRecordingStore } from '#ui/meetings/engine/session/recordingStore.ts'
import { pinia } from '#ui/state/pinia.ts'

const ongoing = useOngoingMeetingStore(pinia)
const ownSide = useOwnSideStore(pinia)
const participants = useParticipantsStore(pinia)
const recording = useRecordingStore(pinia)

export const people: Pick<RoomListener, 'came' | 'went' | 'sends' | 'streamed' | 'takers'> = {
  came(uuid, { displayName, audio = false, mute = true, talking = false, num }) {
    const known = participants.getParticipantById(uuid)
    participants.addOrUpdateParticipant({
      uuid,
      displayName: known && isNamed(known) ? undefined : displayName,
      audioStatus: { audio, mute, talking, ...(num && { num }) },
      endSpeakingTime: talking ? 0 : undefined,
      presence: { video: true, audio },
    })
  },

  went(uuid) {
    const presence = { video: false, audio: false, screen: false }
    participants.addOrUpdateParticipant({ uuid, presence })
    if (ownSide.pinnedParticipant === uuid) ownSide.pinnedParticipant = ''
  },

  sends: (uuid, hasCamera) => participants.addOrUpdateParticipant({ uuid, hasCamera }),

  streamed(uuid, stream, isPaused) {
    participants.addOrUpdateParticipant({ uuid, video: isPaused ? null : stream })
  },

  takers: {
    peerAudioStatus({ peerName: uuid, status }) {
      participants.setParticipantAudioStatus(uuid, status)
      const { ownUuid } = participants
      if (uuid !== ownUuid || !status.muted_by || status.muted_by === ownUuid) return
      void muteAudio()
      toast.info(t('meeting.you-have-been-muted'))
    },
    updateParticipant({ uuid, role }) {
      if (ongoing.hasFeature('multipleOrganizers')) participants.addOrUpdateParticipant({ uuid, role })
    },
    recordersList({ recorders = [] }) {
      recording.recordingList = recorders
      for (const participant of participants.participants.values())
        participant.recording = recorders.includes(participant.uuid)
    },
  },
}
