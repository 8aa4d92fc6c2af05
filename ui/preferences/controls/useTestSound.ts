// Plays a sound once, so that the user can try a device or a ringtone. One plays at a time, and none after the page.
import { onScopeDispose, shallowRef } from 'vue'
import ringSound from '#ui/assets/sounds/ring.mp3'
import { dataUrlToBlobUrl } from '#ui/calls/engine/sounds/ringtoneSource.ts'

interface Sound {
  /** A data URL; the built-in ring without one. */
  data?: string
  /** The system's own choice without one. */
  deviceId?: string
  volume?: number
}

/** `Test` tells the tests of one page apart. */
export function useTestSound<Test extends string>() {
  /** The test that is heard. */
  const playing = shallowRef<Test>()
  /** The test that plays, or is still starting. */
  let current: { test: Test; element: HTMLAudioElement; ownUrl: string } | undefined

  /** Stops the named test. Without a name, it stops whichever plays. */
  function stop(test?: Test): void {
    if (!current || (test && test !== current.test)) return
    current.element.pause()
    current.element.removeAttribute('src')
    current.element.load()
    if (current.ownUrl) URL.revokeObjectURL(current.ownUrl)
    current = undefined
    playing.value = undefined
  }

  /** Rejects when the sound can't be played, but not when it is stopped before it has begun. */
  async function start(test: Test, { data, deviceId, volume = 1 }: Sound): Promise<void> {
    stop()
    const ownUrl = data ? dataUrlToBlobUrl(data) : ''
    const element = new Audio(ownUrl || ringSound)
    const isWanted = () => current?.element === element
    current = { test, element, ownUrl }
    element.volume = volume
    element.addEventListener('ended', () => isWanted() && stop())
    try {
      if (deviceId && 'setSinkId' in element) await element.setSinkId(deviceId)
      if (isWanted()) await element.play()
      if (isWanted()) playing.value = test
    } catch (error) {
      if (!isWanted()) return
      stop()
      throw error
    }
  }

  /** The button of a test starts it, and stops it again. */
  async function toggle(test: Test, sound: Sound): Promise<void> {
    if (current?.test === test) stop()
    else await start(test, sound)
  }

  function setVolume(volume: number): void {
    if (current) current.element.volume = volume
  }

  onScopeDispose(stop)
  return { playing, toggle, stop, setVolume }
}
