// A call's microphone is never open unasked, and never silent while there is one to be had.
import { beforeEach, expect, test, vi } from 'vitest'
import { Microphone } from '#ui/calls/engine/softphone/microphone.ts'

class Track extends EventTarget {
  readonly device: string
  enabled = true
  readyState = 'live'

  constructor(device: string) {
    super()
    this.device = device
  }

  stop() {
    this.readyState = 'ended'
  }
}

let tracks: Track[]
const live = () =>
  tracks.filter(({ readyState }) => readyState === 'live').map((one) => [one.device, one.enabled])
const settled = () => new Promise((resolve) => setTimeout(resolve))
const errors: Partial<Record<string, string>> = {
  unplugged: 'OverconstrainedError',
  busy: 'NotReadableError',
}

beforeEach(() => {
  tracks = []
  async function getUserMedia({ audio }: { audio: true | { deviceId: { exact: string } } }) {
    const device = audio === true ? 'default' : audio.deviceId.exact
    await Promise.resolve()
    if (errors[device]) throw new DOMException('', errors[device])
    const track = new Track(device)
    tracks.push(track)
    return { getAudioTracks: () => [track] }
  }
  vi.stubGlobal('navigator', { mediaDevices: { getUserMedia } })
  vi.stubGlobal('MediaStream', Array)
})

const microphone = () => new Microphone(() => Promise.resolve())

test('a call that ends during the capture, or during a switch, leaves nothing open', async () => {
  const [first, second] = [microphone(), microphone()]
  void first.open('a')
  first.close()
  await second.open('a')
  second.switchTo('b')
  await Promise.resolve()
  second.close()
  await settled()
  expect([tracks.length, live()]).toEqual([3, []])
})

test('a switch keeps a call muted, and one that fails keeps the old microphone', async () => {
  const own = microphone()
  own.isEnabled = false
  await own.open('a')
  own.switchTo('b')
  own.switchTo('busy')
  await settled()
  expect(live()).toEqual([['b', false]])
})

test('a mute that comes while the call takes a new microphone holds for that one at once', async () => {
  const own = new Microphone(() => new Promise(() => (own.isEnabled = false)))
  await own.open('a')
  own.switchTo('b')
  await settled()
  expect(live()).toEqual([
    ['a', false],
    ['b', false],
  ])
})

test('a microphone that is unplugged, before the call or in it, gives way to the default one', async () => {
  await microphone().open('unplugged')
  await microphone().open('a')
  tracks[1]?.stop()
  tracks[1]?.dispatchEvent(new Event('ended'))
  await settled()
  expect(live()).toEqual([
    ['default', true],
    ['default', true],
  ])
})

test('a filter gives back what it took, and only once', async () => {
  const own = microphone()
  const stop = vi.fn()
  own.filter = () => ({ track: new Track('filtered') as never, stop })
  await own.open('a')
  own.close()
  own.close()
  expect([stop.mock.calls.length, live()]).toEqual([1, []])
})
