// The user's microphone, speaker, ringing device and headset, matched against what is plugged in.
import {
  readBoolean,
  readNumber,
  readRecord,
  readText,
  writeRecord,
} from '#ui/state/preferences/storedRecord.ts'
import { store } from '#ui/state/store.ts'
import { engine } from '#ui/state/engines/engines.ts'

export interface AudioPreferences {
  /** Device ids; empty for the system's own choice. */
  inputDevice: string
  outputDevice: string
  ringingDevice: string
  /** From 0 to 1. */
  ringVolume: number
  /** The headset's product name. */
  headsetDevice: string
  headsetConnectionStatus: string
  /** The headset's buttons and lights follow the calls. */
  headsetIntegrationEnabled: boolean
}

export const audioDefaults = (): AudioPreferences => ({
  inputDevice: '',
  outputDevice: '',
  ringingDevice: '',
  ringVolume: 1,
  headsetDevice: '',
  headsetConnectionStatus: '',
  headsetIntegrationEnabled: false,
})

export const clampVolume = (volume: unknown): number => readNumber(volume, { min: 0, max: 1, initial: 1 })

/** The devices as of the last load or save. Applying one again would swap the microphone of calls that are up. */
let inUse: Pick<AudioPreferences, 'inputDevice' | 'outputDevice' | 'ringingDevice'> = audioDefaults()

/** A device that isn't there gives way to the first one until the next save; the saved record still names it. */
export function loadAudio(audio: AudioPreferences): void {
  const saved = readRecord('preferences-audio-') ?? {}
  const { 'media/audioInputDevices': inputs, 'media/audioOutputDevices': outputs } = store.getters
  const manager = engine('mediaManager')
  audio.inputDevice = choose(inputs, saved.input_device_id, audio.inputDevice, (id) =>
    manager?.changeAudioInput(id),
  )
  audio.outputDevice = choose(outputs, saved.output_device_id, audio.outputDevice, (id) =>
    manager?.changeAudioOutput(id),
  )
  audio.ringingDevice = choose(outputs, saved.ringing_device_id, audio.ringingDevice, (id) =>
    manager?.changeAudioRinging(id),
  )
  audio.ringVolume = clampVolume(saved.ring_volume)
  audio.headsetIntegrationEnabled = readBoolean(saved.headset_integration_enabled, false)
  audio.headsetDevice = readText(saved.headset_device) || audio.headsetDevice
  inUse = { ...audio }
}

function choose(
  devices: readonly MediaDeviceInfo[],
  savedId: unknown,
  current: string,
  apply: (id: string) => void,
): string {
  const saved = devices.find(({ deviceId }) => deviceId === savedId)
  if (saved) apply(saved.deviceId)
  return saved?.deviceId ?? devices[0]?.deviceId ?? current
}

export function saveAudio(audio: AudioPreferences): void {
  writeRecord('preferences-audio-', {
    input_device_id: audio.inputDevice,
    output_device_id: audio.outputDevice,
    ringing_device_id: audio.ringingDevice,
    ring_volume: audio.ringVolume,
    headset_device: audio.headsetDevice,
    headset_integration_enabled: audio.headsetIntegrationEnabled,
  })
  const manager = engine('mediaManager')
  if (audio.inputDevice !== inUse.inputDevice) manager?.changeAudioInput(audio.inputDevice)
  if (audio.outputDevice !== inUse.outputDevice) manager?.changeAudioOutput(audio.outputDevice)
  if (audio.ringingDevice !== inUse.ringingDevice) manager?.changeAudioRinging(audio.ringingDevice)
  inUse = { ...audio }
}
