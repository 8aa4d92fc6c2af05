// A test sound that is stopped, replaced or refused while it starts.
import '#ui/testing/store.ts'
import { beforeEach, expect, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { useTestSound } from '#ui/preferences/controls/useTestSound.ts'

let sounds: FakeAudio[] = []

class FakeAudio extends EventTarget {
  readonly device = Promise.withResolvers<undefined>()
  readonly play = vi.fn(() => Promise.resolve())
  readonly pause = vi.fn()
  readonly load = vi.fn()
  readonly removeAttribute = vi.fn()
  readonly setSinkId = () => this.device.promise

  constructor() {
    super()
    sounds.push(this)
  }
}

beforeEach(() => {
  sounds = []
  vi.stubGlobal('Audio', FakeAudio)
})

test('what is replaced or left while its device is being set never plays', async () => {
  const page = effectScope()
  const { toggle, playing } = page.run(useTestSound)!
  const starts = [toggle('speakers', { deviceId: 'a' }), toggle('bell', { deviceId: 'b' })]
  page.stop()
  for (const { device } of sounds) device.resolve(undefined)
  await Promise.all(starts)
  expect(sounds.map(({ play }) => play.mock.calls.length)).toEqual([0, 0])
  expect(playing.value).toBeUndefined()
})

test('a failed start is not shown as playing, and the next press plays to the end', async () => {
  const { toggle, playing } = effectScope().run(useTestSound)!
  const refused = toggle('speakers', { deviceId: 'gone' })
  sounds[0]?.device.reject(new Error('No such device'))
  await expect(refused).rejects.toThrow('No such device')
  expect(playing.value).toBeUndefined()

  await toggle('speakers', {})
  expect(playing.value).toBe('speakers')
  sounds[1]?.dispatchEvent(new Event('ended'))
  expect(playing.value).toBeUndefined()
})
