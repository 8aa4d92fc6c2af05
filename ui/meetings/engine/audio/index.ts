// The sound of a meeting: a call to its conference. `microphoneEnabled` of the user's own side is the truth about the
// microphone, for all who show it and for every track that leaves.
import { watch } from 'vue'
import {
  endDictation,
  isOnAnotherPhone,
  isOnThePhone,
  isSoundTaken,
} from '#ui/calls/engine/softphone/soundOwner.ts'
import { t } from '#ui/foundation/internationalisation.ts'
import { logger } from '#ui/foundation/logger.ts'
import { toast } from '#ui/kit/feedback/toast.ts'
import { ConferenceCall, ConferenceRefusal } from '#ui/meetings/engine/audio/conferenceCall.ts'
import { hushMeeting, playMeeting, playMeetingOn } from '#ui/meetings/engine/audio/loudspeaker.ts'
import { startNoiseSuppression, type NoiseSuppression } from '#ui/meetings/engine/audio/noiseSuppression.ts'
import { meetingTracks } from '#ui/meetings/engine/audio/tracks.ts'
import { startMonitoringStats, type Statistics } from '#ui/meetings/engine/quality/monitor.ts'
import { setDefaultAudioDevices } from '#ui/meetings/engine/session/devices.ts'
import type { JoinedMeeting } from '#ui/meetings/engine/session/joinedMeeting.ts'
import { AudioStates, useOwnSideStore } from '#ui/meetings/engine/session/ownSideStore.ts'
import { pinia } from '#ui/state/pinia.ts'
import { store } from '#ui/state/store.ts'

/** The pause before another try after a lost call. It doubles from the first to the last. */
const RETRY_MS = { first: 500, last: 15_000 }

const ownSide = useOwnSideStore(pinia)

let meeting: JoinedMeeting | undefined
let current: ConferenceCall | undefined
/** All calls to the conference: the current one, and the one that is about to take over from it when it is lost. */
const calls = new Set<ConferenceCall>()
let stopStatistics: (() => void) | undefined
const muted = () => false
/** Whether the microphone opens once the sound is there. An organizer may mute the user before that. */
let isMicrophoneWanted = muted
/** Whether a phone call or a voice message has closed the microphone. */
let isLent = false
/** The notice that the microphone is still closed after a phone call, and how long it shows. */
const STILL_MUTED = { id: 'still-muted', timeout: 10_000 }
let suppression: NoiseSuppression | undefined
let lastSuppressionWish = 0

watch(
  () => ownSide.microphoneEnabled,
  (isOpen) => {
    for (const call of calls) {
      call.setMuted(!isOpen)
      if (suppression) call.filterAnew()
    }
  },
  { flush: 'sync' },
)

/**
 * The devices are taken up anew with each list of devices, not only when the user chooses. A device that drops out for a
 * moment stays chosen, and yet the meeting has lost it.
 */
watch([() => ownSide.selectedAudioOutputDevice, () => store.state.media.deviceList], ([deviceId]) =>
  playMeetingOn(deviceId),
)
watch([() => ownSide.selectedAudioInputDevice, () => store.state.media.deviceList], () =>
  calls.forEach((call) => call.switchMicrophone()),
)

export async function join(joined: JoinedMeeting): Promise<void> {
  meeting = joined
  await startAudio(() => joined.isMicrophoneWanted)
}

export async function leave(): Promise<void> {
  meeting = undefined
  await leaveAudio()
}

/**
 * Joins the sound muted, after the user has left it or it has failed. Returns false without a microphone: then nothing
 * happens.
 */
export const joinAudio = (): Promise<boolean> => startAudio(muted)

/** @param choice whether the microphone opens; it holds for this try alone, since whoever tries again hasn't chosen */
async function startAudio(choice: () => boolean): Promise<boolean> {
  const joined = meeting
  const devices = await navigator.mediaDevices.enumerateDevices()
  if (!devices.some(({ kind }) => kind === 'audioinput')) return false
  if (!joined || joined !== meeting || current) return true
  if (!joined.isExternal) setDefaultAudioDevices()
  ownSide.audioState = AudioStates.AudioJoinInProgress
  isMicrophoneWanted = choice
  const call = createCall(joined)
  current = call
  try {
    await call.start()
    if (current !== call) return true
    begin(call)
    const isWanted = isMicrophoneWanted()
    isMicrophoneWanted = muted
    if (isWanted && (isSoundTaken() || isOnAnotherPhone())) isLent = true
    else if (isWanted) void unmuteAudio()
  } catch (error) {
    logger.media.warn('Failed to join the sound of the meeting', { error: String(error) })
    if (current !== call) return true
    void leaveAudio()
    ownSide.audioState = AudioStates.AudioJoinFail
  }
  return true
}

/** Leaves the sound. The meeting goes on without it. */
export async function leaveAudio(): Promise<void> {
  const ended = [...calls].map((call) => call.end())
  calls.clear()
  current = undefined
  isMicrophoneWanted = muted
  isLent = false
  toast.dismiss(STILL_MUTED.id)
  stopStatistics?.()
  stopStatistics = undefined
  void setNoiseSuppression(false)
  playMeeting(undefined)
  Object.assign(meetingTracks, { own: undefined, others: undefined })
  ownSide.$patch({
    audioState: AudioStates.AudioDisconnected,
    isSoundLost: false,
    microphoneEnabled: false,
    pushToTalkEnabled: false,
  })
  await Promise.all(ended)
}

function createCall(joined: JoinedMeeting): ConferenceCall {
  const call: ConferenceCall = new ConferenceCall(joined, {
    microphoneId: () => ownSide.selectedAudioInputDevice,
    // A muted microphone needs no filter, which would work just as hard for silence.
    filter: (captured) => (ownSide.microphoneEnabled && suppression?.lead(captured)) || { track: captured },
    onOwnTrack: (track) => (meetingTracks.own = track),
    onReach: (isReached) => current === call && (ownSide.isSoundLost = !isReached),
    onEnded: () => void (current === call && leaveAudio()),
    onLost: () => void replace(call, joined),
  })
  call.setMuted(!ownSide.microphoneEnabled)
  calls.add(call)
  return call
}

function begin(call: ConferenceCall): void {
  ownSide.audioState = AudioStates.AudioJoinSuccess
  hushMeeting(isSoundTaken())
  void playMeetingOn(ownSide.selectedAudioOutputDevice)
  hear(call)
  stopStatistics = startMonitoringStats('audio', async () => {
    const report = await current?.getStatistics()
    return report && ([...report.values()] as Statistics[])
  })
  if (store.state.preferences.meeting.noiseSuppression) void setNoiseSuppression(true)
}

function hear({ othersTrack }: ConferenceCall): void {
  meetingTracks.others = othersTrack
  playMeeting(othersTrack)
}

/** Calls again until the conference answers. Whatever is left of the lost call goes on until then. */
async function replace(lost: ConferenceCall, joined: JoinedMeeting): Promise<void> {
  for (let pause = RETRY_MS.first; current === lost; pause = Math.min(2 * pause, RETRY_MS.last)) {
    await new Promise((resolve) => setTimeout(resolve, pause))
    if (current !== lost) return
    const next = createCall(joined)
    try {
      await next.start()
      if (current !== lost) return
      current = next
      ownSide.isSoundLost = false
      hear(next)
      calls.delete(lost)
      void lost.end()
    } catch (error) {
      calls.delete(next)
      void next.end()
      if (error instanceof ConferenceRefusal && current === lost) void leaveAudio()
    }
  }
}

export function muteAudio(): Promise<void> {
  isMicrophoneWanted = muted
  isLent = false
  ownSide.microphoneEnabled = false
  return Promise.resolve()
}

/** Opens the microphone, but not during a phone call: both the meeting and the caller would hear the user. */
export function unmuteAudio(): Promise<void> {
  if (isOnThePhone()) {
    toast.info(t('meeting.microphone-in-call'))
    return Promise.resolve()
  }
  endDictation()
  isLent = false
  toast.dismiss(STILL_MUTED.id)
  if (ownSide.audioState === AudioStates.AudioJoinSuccess) ownSide.microphoneEnabled = true
  return Promise.resolve()
}

/** @param deviceId empty for the system's choice; if the device can't be opened the last one goes on */
export function setAudioInputDevice(deviceId: string): Promise<void> {
  ownSide.selectedAudioInputDevice = deviceId
  return Promise.resolve()
}

export function setAudioOutputDevice(deviceId: string): Promise<void> {
  ownSide.selectedAudioOutputDevice = deviceId
  return Promise.resolve()
}

export async function setNoiseSuppression(isWanted: boolean): Promise<void> {
  const wish = ++lastSuppressionWish
  ownSide.noiseSuppressionEnabled = isWanted
  const next = isWanted ? await startNoiseSuppression().catch(noteFailure) : undefined
  if (wish !== lastSuppressionWish) {
    next?.stop()
    return
  }
  ownSide.noiseSuppressionEnabled = next !== undefined
  const before = suppression
  suppression = next
  if (next !== before) for (const call of calls) call.filterAnew()
  before?.stop()
}

function noteFailure(error: unknown): undefined {
  logger.media.error(`Error applying noise suppression:${String(error)}`)
}

/**
 * A phone call or a voice message closes an open microphone, also one that is about to open, and is heard alone. After it
 * the meeting is heard again; the user opens the microphone themselves, for they may still be speaking of the call. Beside a
 * call on another phone the meeting is heard all the time.
 */
export function yieldSound(isTaken: boolean): void {
  hushMeeting(isSoundTaken())
  if (isTaken) toast.dismiss(STILL_MUTED.id)
  if (isTaken && (ownSide.microphoneEnabled || isMicrophoneWanted())) {
    void muteAudio()
    isLent = true
  } else if (!isTaken && isLent && !isOnAnotherPhone()) {
    isLent = false
    toast.info(t('meeting.muted-after-call'), STILL_MUTED)
  }
}

export function rest(): void {
  if (ownSide.microphoneEnabled)
    toast.info(t('meeting.muted-after-call'), { ...STILL_MUTED, timeout: Infinity })
  void muteAudio()
}
