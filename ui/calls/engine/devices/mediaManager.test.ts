// @vitest-environment happy-dom
// Where calls ring and are heard when the computer's devices change.
import '#ui/testing/store.ts'
import '#ui/calls/engine/register.ts'
import { expect, test, vi } from 'vitest'
import { mediaManager } from '#ui/calls/engine/devices/mediaManager.ts'
import { tellNoMicrophone } from '#ui/calls/engine/softphone/noMicrophone.ts'
import { soundManager } from '#ui/calls/engine/sounds/soundManager.ts'
import { toast } from '#ui/kit/feedback/toast.ts'
import { session } from '#ui/state/session/session.ts'
import { store } from '#ui/state/store.ts'

test('a headset with the only microphone leaves the calls to the loudspeaker until it is plugged in again', async () => {
  const all = [
    { kind: 'audioinput', deviceId: 'headset-in' },
    { kind: 'audiooutput', deviceId: 'default' },
    { kind: 'audiooutput', deviceId: 'headset-out' },
  ]
  let devices = all
  const mediaDevices = Object.assign(new EventTarget(), {
    enumerateDevices: () => Promise.resolve(devices),
    getUserMedia: () =>
      devices === all
        ? Promise.resolve({ getTracks: () => [] })
        : Promise.reject(new DOMException('', 'NotFoundError')),
  })
  Object.defineProperty(navigator, 'mediaDevices', { value: mediaDevices, configurable: true })
  session.currentUserId = 'nora'
  localStorage.setItem(
    'preferences-audio-nora',
    JSON.stringify({ output_device_id: 'headset-out', ringing_device_id: 'headset-out' }),
  )
  const ringOn = vi.spyOn(soundManager, 'setRingingDevice')
  const speakOn = vi.spyOn(mediaManager, 'changeAudioOutput')
  const heard = () => [
    ringOn.mock.lastCall,
    speakOn.mock.lastCall,
    store.state.preferences.audio.outputDevice,
  ]

  mediaManager.watchDevices()
  const change = async (now: typeof all) => {
    devices = now
    mediaDevices.dispatchEvent(new Event('devicechange'))
    await new Promise((resolve) => setTimeout(resolve))
    return heard()
  }
  expect(await change(all)).toEqual([['headset-out'], ['headset-out'], 'headset-out'])
  expect(await change([{ kind: 'audiooutput', deviceId: 'default' }])).toEqual([[''], [''], 'default'])
  // A call meanwhile has told the user that there is no microphone.
  await tellNoMicrophone(new DOMException('', 'NotFoundError'))
  const closed = vi.spyOn(toast, 'dismiss')
  expect(await change(all)).toEqual([['headset-out'], ['headset-out'], 'headset-out'])
  expect(closed).toHaveBeenCalledWith('no-microphone')
})
