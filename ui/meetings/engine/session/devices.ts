// The cameras, microphones and speakers of a meeting: which there are, and which the user has chosen.
import { useOwnSideStore } from '#ui/meetings/engine/session/ownSideStore.ts'
import { isLoaded } from '#ui/state/engines/engines.ts'
import { pinia } from '#ui/state/pinia.ts'
import { commit, store } from '#ui/state/store.ts'

const ownSide = useOwnSideStore(pinia)

const refresh = () => void updateVideoDevices()

/** Keeps the lists of devices current from now on. Whatever was chosen and is gone makes way for the system's choice. */
export async function updateVideoDevices(): Promise<void> {
  const { mediaDevices } = navigator as Partial<Navigator>
  if (!mediaDevices) return
  mediaDevices.addEventListener('devicechange', refresh)
  const devices = await mediaDevices.enumerateDevices()
  // Otherwise the phone calls keep that list.
  if (!isLoaded('mediaManager')) commit('media/SET_DEVICE_LIST', devices)
  // Before the first permission they have no ids.
  const isGone = (deviceId: string) =>
    devices.some((device) => device.deviceId) && !devices.some((device) => device.deviceId === deviceId)
  ownSide.hasMicrophone = devices.some(({ kind }) => kind === 'audioinput')
  ownSide.videoInputDevices = devices.filter(({ kind }) => kind === 'videoinput')
  for (const choice of [
    'selectedVideoInputDevice',
    'selectedAudioInputDevice',
    'selectedAudioOutputDevice',
  ] as const)
    if (isGone(ownSide[choice])) ownSide[choice] = ''
}

/** A colleague's meetings begin with the devices of the phone calls, unless others were chosen for meetings. */
export function setDefaultAudioDevices(): void {
  const { inputDevice, outputDevice } = store.state.preferences.audio
  const listed = new Set(store.state.media.deviceList.map(({ deviceId }) => deviceId))
  const choose = (...wishes: string[]) => wishes.find((deviceId) => listed.has(deviceId)) ?? ''
  ownSide.$patch({
    selectedAudioInputDevice: choose(ownSide.selectedAudioInputDevice, inputDevice),
    selectedAudioOutputDevice: choose(ownSide.selectedAudioOutputDevice, outputDevice),
  })
}
