// What the record button does.
import { t } from '#ui/foundation/internationalisation.ts'
import { toast } from '#ui/kit/feedback/toast.ts'
import { setRecordingPaused, startRecording } from '#ui/meetings/engine/recording/index.ts'
import { askInMeeting } from '#ui/meetings/engine/session/ongoingMeetingManager.ts'
import { AudioStates, useOwnSideStore } from '#ui/meetings/engine/session/ownSideStore.ts'
import { useParticipantsStore } from '#ui/meetings/engine/session/participantsStore.ts'
import { useRecordingStore } from '#ui/meetings/engine/session/recordingStore.ts'

/** Starts a recording, pauses it and goes on with it. */
export async function record(): Promise<void> {
  const recording = useRecordingStore()
  if (!useParticipantsStore().own?.internalUser)
    toast.info(t('meeting.screen-recording-denied'), { timeout: 5000 })
  else if (recording.recordingInProgress) setRecordingPaused(!recording.recordingPaused)
  else if (useOwnSideStore().audioState === AudioStates.AudioJoinSuccess || (await isWantedWithoutSound()))
    await startRecording()
}

const isWantedWithoutSound = () =>
  askInMeeting({
    title: t('meeting.screen-recording'),
    description: t('meeting.screen-recording-message-no-audio'),
    confirmLabel: t('meeting.record'),
    confirmWidth: 80,
  })

/**
 * Gives the icon and label of the recording's control. In a small window the labels are left out, so the icons differ from
 * those of a shared screen.
 */
export function recordControl() {
  const { recordingInProgress, recordingPaused } = useRecordingStore()
  if (!recordingInProgress) return { icon: 'circle-dot', label: t('meeting.record') } as const
  return recordingPaused
    ? ({ icon: 'circle-play', label: t('call.resume-recording') } as const)
    : ({ icon: 'circle-pause', label: t('call.pause-recording') } as const)
}
