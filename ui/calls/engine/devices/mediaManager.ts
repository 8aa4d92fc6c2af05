// The computer's audio devices: lists them, and leads calls and their sounds to those that the user has chosen.
import { microphoneConstraints } from '#ui/calls/engine/softphone/microphone.ts'
import { forgetNoMicrophone } from '#ui/calls/engine/softphone/noMicrophone.ts'
import { softphone } from '#ui/calls/engine/softphone/softphone.ts'
import { audioElement } from '#ui/calls/engine/sounds/audioElements.ts'
import { playOn } from '#ui/calls/engine/sounds/refusedSound.ts'
import { soundManager } from '#ui/calls/engine/sounds/soundManager.ts'
import { toError } from '#ui/foundation/checks.ts'
import { getPermissionErrorDescription } from '#ui/foundation/signIn/errorTexts.ts'
import { logger } from '#ui/foundation/logger.ts'
import { session } from '#ui/state/session/session.ts'
import { commit, dispatch, store } from '#ui/state/store.ts'

function permissionStateOf({ name, message }: Error): string {
  if (name === 'AbortError' || name === 'NotReadableError') return 'AudioInUse'
  if (name === 'NotFoundError') return 'PermissionAudioDeviceNotFound'
  return message === 'Permission dismissed' ? 'PermissionDismissed' : 'PermissionBlocked'
}

export class MediaManager {
  /** Follows the devices for the life of the page. Before the sign-in nothing asks for the microphone. */
  watchDevices(): void {
    const { mediaDevices } = navigator as Partial<Navigator>
    mediaDevices?.addEventListener('devicechange', () => {
      if (session.currentUserId) void this.loadMediaDevices()
    })
  }

  /**
   * Lists the devices. It opens the microphone for a moment first, since only a page that may do so learns the devices' names.
   * Without a microphone it goes on: there are still speakers, on which the next call rings. Never rejects.
   */
  async loadMediaDevices(): Promise<void> {
    try {
      const probe = await navigator.mediaDevices.getUserMedia(microphoneConstraints(''))
      for (const track of probe.getTracks()) track.stop()
      commit('media/SET_AUDIO_PERMISSION', getPermissionErrorDescription('PermissionAcceptedAudio'))
      forgetNoMicrophone()
    } catch (error) {
      this.handleAudioPermissionError(toError(error))
    }
    try {
      const devices = await navigator.mediaDevices.enumerateDevices()
      // Devices have no ids as long as the page may not use them.
      if (!devices.some(({ kind, deviceId }) => kind !== 'videoinput' && deviceId)) return
      commit('media/SET_DEVICE_LIST', devices)
      const { microphoneId } = softphone
      if (microphoneId && !devices.some(({ deviceId }) => deviceId === microphoneId))
        this.changeAudioInput('')
      await dispatch('preferences/initializeAudio')
      await dispatch('media/setHeadsetDeviceList')
    } catch (error) {
      logger.media.error('Failed to list the audio devices', { error })
    }
  }

  handleAudioPermissionError(error: Error): void {
    commit('media/SET_AUDIO_PERMISSION', getPermissionErrorDescription(permissionStateOf(error)))
  }

  /** Changes the microphone for new calls and for those that run. A muted call stays muted. */
  changeAudioInput(deviceId: string): void {
    softphone.microphoneId = deviceId
    for (const { sip_session } of store.state.callmanager.callSessions)
      sip_session?.microphone.switchTo(deviceId)
    logger.media.info(`Success, audio input device attached: ${deviceId}`)
  }

  changeAudioOutput(deviceId: string): void {
    this.attachSinkId(audioElement('remoteAudio'), deviceId)
    this.attachSinkId(audioElement('dialtone'), deviceId)
  }

  changeAudioRinging(deviceId: string): void {
    this.attachSinkId(audioElement('ringtone'), deviceId)
    soundManager.setRingingDevice(deviceId)
  }

  /** From 0 to 1. */
  changeRingVolume(volume: number): void {
    const ringtone = audioElement('ringtone')
    if (ringtone) ringtone.volume = volume
  }

  /** An element that can't play on the device keeps the one that it had. */
  attachSinkId(element: HTMLMediaElement | null, deviceId: string): void {
    if (!element) return
    if (!('setSinkId' in element)) {
      logger.media.warn('Browser does not support output device selection.')
      return
    }
    playOn(element, deviceId).then(
      () => logger.media.info(`Success, audio output device attached: ${deviceId}`),
      (error: unknown) => {
        const hint =
          toError(error).name === 'SecurityError'
            ? 'You need to use HTTPS for selecting audio output device: '
            : ''
        logger.media.error(`${hint}${String(error)}`)
      },
    )
  }
}

export const mediaManager = new MediaManager()
