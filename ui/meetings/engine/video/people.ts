// Notes who is in the room of pictures, and what the room tells of them.
import { shallowReactive, watch } from 'vue'
import { t } from '#ui/foundation/internationalisation.ts'
import { toast } from '#ui/kit/feedback/toast.ts'
import { muteAudio } from '#ui/meetings/engine/audio/index.ts'
import type { RoomListener } from '#ui/meetings/engine/room/mediaRoom.ts'
import { useOngoingMeetingStore } from '#ui/meetings/engine/session/ongoingStore.ts'
import { useOwnSideStore } from '#ui/meetings/engine/session/ownSideStore.ts'
import { isNamed, useParticipantsStore } from '#ui/meetings/engine/session/participantsStore.ts'
import { useRecordingStore } from '#ui/meetings/engine/session/recordingStore.ts'
import type { RoomPeerData } from '#ui/meetings/media.wire.ts'
import { pinia } from '#ui/state/pinia.ts'
import { store } from '#ui/state/store.ts'

const ongoing = useOngoingMeetingStore(pinia)
const ownSide = useOwnSideStore(pinia)
const participants = useParticipantsStore(pinia)
const recording = useRecordingStore(pinia)

/**
 * By uuid: those in the room who bring no name of their own, which are the mixer, and people whom the meeting names in a
 * moment.
 */
const unnamed = shallowReactive(new Map<string, RoomPeerData>())

/** Adds people once the meeting has named them. Runs for one stay in the meeting; the returned function ends it. */
export function followNames(): () => void {
  const stop = watch(
    () => [...unnamed].filter(([uuid, { displayName }]) => !participants.isMixer(uuid, displayName)),
    (named) => {
      for (const [uuid, data] of named) {
        unnamed.delete(uuid)
        people.came(uuid, data)
      }
    },
  )
  const stopDescribing = watch(
    () => store.state.contacts,
    () => participants.describeAnew(),
  )
  return () => {
    stop()
    stopDescribing()
    unnamed.clear()
  }
}

export const people: Pick<RoomListener, 'came' | 'went' | 'sends' | 'streamed' | 'takers'> = {
  came(uuid, data) {
    const { displayName, audio = false, mute = true, talking = false, num } = data
    if (participants.isMixer(uuid, displayName)) {
      unnamed.set(uuid, data)
      return
    }
    const known = participants.getParticipantById(uuid)
    participants.addOrUpdateParticipant({
      uuid,
      displayName: known && isNamed(known) ? undefined : displayName,
      presence: { video: true },
    })
    // Somebody who talked before the link was lost may have stopped meanwhile.
    participants.setParticipantAudioStatus(uuid, { audio, mute, talking, ...(num && { num }) })
  },

  went(uuid) {
    if (unnamed.delete(uuid)) return
    participants.addOrUpdateParticipant({ uuid, presence: { video: false, screen: false } })
    participants.setParticipantAudioStatus(uuid, { audio: false, mute: true, talking: false })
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
    recordersList({ recorders }) {
      recording.recordingList = recorders
    },
  },
}
