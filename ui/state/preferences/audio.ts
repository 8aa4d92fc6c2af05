// The user's microphone, speaker, ringing device and headset, matched against what is plugged in.
import { textOrEmpty } from '#ui/foundation/checks.ts'
import { readBoolean, readNumber, readRecord, writeRecord } from '#ui/state/preferences/storedRecord.ts'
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

const deviceUses = [
  {
    field: 'inputDevice',
    saved: 'input_device_id',
    list: 'media/audioInputDevices',
    apply: 'changeAudioInput',
  },
  {
    field: 'outputDevice',
    saved: 'output_device_id',
    list: 'media/audioOutputDevices',
    apply: 'changeAudioOutput',
  },
  {
    field: 'ringingDevice',
    saved: 'ringing_device_id',
    list: 'media/audioOutputDevices',
    apply: 'changeAudioRinging',
  },
] as const

/** The devices as of the last load or save. Applying one again would swap the microphone of calls that are up. */
let inUse: Pick<AudioPreferences, (typeof deviceUses)[number]['field']> = audioDefaults()

/** A device that isn't there gives way to the first one until the next save; the saved record still names it. */
export function loadAudio(audio: AudioPreferences): void {
  const record = readRecord('preferences-audio-') ?? {}
  for (const { field, saved, list, apply } of deviceUses) {
    const devices = store.getters[list]
    const chosen = devices.find(({ deviceId }) => deviceId === record[saved])
    audio[field] = (chosen ?? devices[0])?.deviceId ?? audio[field]
    if (chosen) engine('mediaManager')[apply](chosen.deviceId)
    // What was in use is unplugged, or was the former user's choice: back to the system's own.
    else if (inUse[field] && inUse[field] !== audio[field]) engine('mediaManager')[apply]('')
  }
  audio.ringVolume = clampVolume(record.ring_volume)
  audio.headsetIntegrationEnabled = readBoolean(record.headset_integration_enabled, false)
  audio.headsetDevice = textOrEmpty(record.headset_device) || audio.headsetDevice
  inUse = { ...audio }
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
  for (const { field, apply } of deviceUses)
    if (audio[field] !== inUse[field]) engine('mediaManager')[apply](audio[field])
  inUse = { ...audio }
}
