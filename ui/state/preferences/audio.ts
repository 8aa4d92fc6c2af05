// What the audio preferences have beyond the table: the user's devices are matched against those that are plugged in,
// and calls are led to them.
import { engine } from '#ui/state/engines/engines.ts'
import { readSaved } from '#ui/state/preferences/saved.ts'
import type { PreferencesState } from '#ui/state/preferences/state.ts'
import { defaults } from '#ui/state/preferences/table.ts'
import { store } from '#ui/state/store.ts'

const deviceUses = [
  { field: 'inputDevice', list: 'media/audioInputDevices', apply: 'changeAudioInput' },
  { field: 'outputDevice', list: 'media/audioOutputDevices', apply: 'changeAudioOutput' },
  { field: 'ringingDevice', list: 'media/audioOutputDevices', apply: 'changeAudioRinging' },
] as const

/** The devices as of the last load or choice. Applying one again would swap the microphone of calls that are up. */
let inUse = defaults().audio

/** A device that isn't there gives way to the first one, and stays saved for the day when it comes back. */
export function loadAudio(audio: PreferencesState['audio']): void {
  const loaded = readSaved('audio')
  for (const { field, list, apply } of deviceUses) {
    const devices = store.getters[list]
    const chosen = devices.find(({ deviceId }) => deviceId === loaded[field])
    loaded[field] = (chosen ?? devices[0])?.deviceId ?? audio[field]
    if (chosen) engine('mediaManager')[apply](chosen.deviceId)
    // What was in use is unplugged, or was the former user's choice: back to the system's own.
    else if (inUse[field] && inUse[field] !== loaded[field]) engine('mediaManager')[apply]('')
  }
  loaded.headsetDevice ||= audio.headsetDevice
  Object.assign(audio, loaded)
  inUse = loaded
}

/** Leads calls, also those that are up, to a device that the user has just chosen. */
export function applyDevices(audio: PreferencesState['audio']): void {
  for (const { field, apply } of deviceUses)
    if (audio[field] !== inUse[field]) engine('mediaManager')[apply](audio[field])
  inUse = { ...audio }
}
