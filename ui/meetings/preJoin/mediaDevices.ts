// Asks whether the page may use camera and microphone, and lists what there is.
import { toError } from '#ui/foundation/checks.ts'
import { getPermissionErrorDescription } from '#ui/foundation/signIn/errorTexts.ts'
import { setDefaultAudioDevices, updateVideoDevices } from '#ui/meetings/engine/session/devices.ts'
import { getVideoDevicesPermissions } from '#ui/meetings/engine/session/ownCamera.ts'
import { useOwnSideStore } from '#ui/meetings/engine/session/ownSideStore.ts'
import { engine, isLoaded } from '#ui/state/engines/engines.ts'
import { pinia } from '#ui/state/pinia.ts'
import { commit, store } from '#ui/state/store.ts'

/** Whoever hasn't been asked yet, or still thinks about it, has refused nothing. */
export const isCameraRefused = (): boolean =>
  !['unknown', 'accepted'].includes(useOwnSideStore(pinia).videoPermission)
export const isMicrophoneRefused = (): boolean =>
  store.state.media.audioPermission !== null && !store.getters['media/audioPermissionGranted']

/** A guest's page has nothing of phone calls. */
export async function loadAudioDevices(): Promise<void> {
  if (isLoaded('mediaManager')) {
    await engine('mediaManager').loadMediaDevices()
    return
  }
  try {
    const probe = await navigator.mediaDevices.getUserMedia({ audio: true })
    for (const track of probe.getTracks()) track.stop()
    commit('media/SET_AUDIO_PERMISSION', getPermissionErrorDescription('PermissionAcceptedAudio'))
    await updateVideoDevices()
  } catch (error) {
    const isBlocked = toError(error).name === 'NotAllowedError'
    const reason = isBlocked ? 'PermissionBlocked' : 'PermissionAudioDeviceNotFound'
    commit('media/SET_AUDIO_PERMISSION', getPermissionErrorDescription(reason))
  }
}

/** One question after the other: some browsers show only one at a time. */
export async function prepareDevices(): Promise<void> {
  await getVideoDevicesPermissions()
  await updateVideoDevices()
  await loadAudioDevices()
  setDefaultAudioDevices()
}
