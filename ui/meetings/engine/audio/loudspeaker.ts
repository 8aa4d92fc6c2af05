// Plays the sound of a meeting. The player is no part of a screen, since screens go with a lost link, and it isn't the one
// that plays phone calls.
import { playOn, playOnceAllowed } from '#ui/calls/engine/sounds/refusedSound.ts'
import { toError } from '#ui/foundation/checks.ts'
import { logger } from '#ui/foundation/logger.ts'

const speaker = new Audio()

export function playMeeting(track: MediaStreamTrack | undefined): void {
  const sound = track ? new MediaStream([track]) : null
  speaker.srcObject = sound
  playOnceAllowed(speaker, () => sound !== null && speaker.srcObject === sound).catch((error: unknown) => {
    // An AbortError only says that the meeting was left before its first sound.
    if (toError(error).name !== 'AbortError') logger.media.error('Failed to play the meeting', { error })
  })
}

/** Silences the meeting while a phone call goes on. */
export function hushMeeting(isHushed: boolean): void {
  speaker.muted = isHushed
}

/** @param deviceId empty for the system's own choice; one that can't play leaves the last one */
export async function playMeetingOn(deviceId: string): Promise<void> {
  if (!('setSinkId' in speaker)) return
  await playOn(speaker, deviceId).catch((error: unknown) =>
    logger.media.warn('Failed to switch the loudspeaker', { error }),
  )
}
