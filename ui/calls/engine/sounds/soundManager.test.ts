// @vitest-environment happy-dom
// What the user hears of calls that ring, as they come, are answered and go.
import { phone, record } from '#ui/calls/engine/testing/phonePage.ts'
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { callManager } from '#ui/calls/engine/callmanager/callManager.ts'
import { mediaManager } from '#ui/calls/engine/devices/mediaManager.ts'
import { askForSound, isSoundRefused } from '#ui/calls/engine/sounds/refusedSound.ts'
import { soundManager } from '#ui/calls/engine/sounds/soundManager.ts'
import { RingtoneType } from '#ui/foundation/values/ringtone.ts'
import { store } from '#ui/state/store.ts'

const ringtone = Object.assign(document.createElement('audio'), { id: 'ringtone' })
document.body.append(ringtone)
const beep = vi.fn<() => void>()
const ended = vi.fn<() => void>()

class SoundNode {
  connect = (next: unknown) => next
  start = beep
  stop = ended
}
for (const name of ['AudioContext', 'OscillatorNode', 'GainNode', 'BiquadFilterNode'])
  vi.stubGlobal(name, SoundNode)

beforeEach(() => void Object.assign(store.state.preferences.phone, { ringtoneType: RingtoneType.DEFAULT }))
afterEach(() => void beep.mockClear())

test('two calls share one ringtone, which ends with the last of them', () => {
  const [first, second] = [phone.ring('a'), phone.ring('b')]
  first.end()
  expect(ringtone.paused).toBe(false)
  second.end()
  expect([ringtone.paused, beep.mock.calls.length]).toEqual([true, 0])
})

test('during a call another beeps twice every ten seconds until it is gone, also with a silent ringtone', async () => {
  Object.assign(store.state.preferences.phone, { ringtoneType: RingtoneType.SILENT })
  await phone.speak('a')
  const waiting = phone.ring('b')
  await phone.wait(10_400)
  waiting.end()
  await phone.wait(30_000)
  expect([ringtone.paused, beep.mock.calls.length]).toEqual([true, 4])
})

test('the default rings where the own ringtone cannot be played', async () => {
  const customRingtoneData = 'data:audio/mpeg;base64,AAAA'
  Object.assign(store.state.preferences.phone, { ringtoneType: RingtoneType.CUSTOM, customRingtoneData })
  const tried: string[] = []
  vi.spyOn(ringtone, 'play').mockImplementation(() => {
    tried.push(ringtone.src.replace(/^blob:.*/, 'own'))
    return tried.length > 1 ? Promise.resolve() : Promise.reject(new DOMException('', 'NotSupportedError'))
  })
  phone.ring('a')
  await phone.wait()
  expect(tried).toEqual(['own', expect.stringMatching(/ring\.mp3/)])
})

test('the chosen ringtone is there before the first call, whose line may be slow', () => {
  ringtone.removeAttribute('src')
  soundManager.applyRingtoneChoice()
  expect(ringtone.src).toMatch(/ring\.mp3/)
})

test('where a browser refuses sound, the chosen ringtone begins with the first click or key while it still rings', async () => {
  const customRingtoneData = 'data:audio/mpeg;base64,AAAA'
  Object.assign(store.state.preferences.phone, { ringtoneType: RingtoneType.CUSTOM, customRingtoneData })
  let isTouched = false
  const play = HTMLMediaElement.prototype.play.bind(ringtone)
  vi.spyOn(ringtone, 'play').mockImplementation(() =>
    isTouched ? play() : Promise.reject(new DOMException('', 'NotAllowedError')),
  )
  const touch = async (event: string, isForBrowser: boolean) => {
    isTouched = isForBrowser
    dispatchEvent(new Event(event))
    await phone.wait()
    return [ringtone.paused, isSoundRefused.value]
  }
  const missed = phone.ring('a')
  await phone.wait()
  missed.end()
  expect(await touch('click', true)).toEqual([true, true])

  isTouched = false
  phone.ring('b')
  await phone.wait()
  expect(await touch('keydown', false)).toEqual([true, true])
  expect(await touch('click', true)).toEqual([false, false])
  expect(ringtone.src).toMatch(/^blob:/)
})

test('a waiting call rings once the user is free', async () => {
  const speaking = await phone.speak('a')
  phone.ring('b')
  expect(ringtone.paused).toBe(true)
  callManager.finishCall(record('a'))
  speaking.end()
  expect(ringtone.paused).toBe(false)
})

test('a ringtone whose loudspeaker is unplugged goes on on the next one, and rings for the next call', async () => {
  let error: object | undefined
  Object.defineProperty(ringtone, 'error', { configurable: true, get: () => error })
  onTestFinished(() => void Reflect.deleteProperty(ringtone, 'error'))
  Object.assign(ringtone, { setSinkId: () => Promise.resolve() })
  vi.spyOn(ringtone, 'load').mockImplementation(() => (error = undefined))
  /** A browser pauses what it can't play any more. */
  const unplug = () => {
    error = {}
    ringtone.pause()
  }
  const isHeard = async () => {
    await phone.wait()
    return !ringtone.paused && !error
  }
  const call = phone.ring('a')
  unplug()
  mediaManager.changeAudioRinging('')
  expect(await isHeard()).toBe(true)
  call.end()
  unplug()
  mediaManager.changeAudioRinging('headset')
  expect(await isHeard()).toBe(false)
  phone.ring('b').end()
  phone.ring('c')
  expect(await isHeard()).toBe(true)
})

test('a key sounds until it is let go', () => {
  ended.mockClear()
  soundManager.playDtmf('5')
  expect([beep.mock.calls.length, ended.mock.calls.length]).toEqual([2, 0])
  soundManager.stopDtmf()
  expect(ended.mock.calls).toHaveLength(2)
})

test('a click for which the page had to wait allows the ringtone by itself, as Safari wants it', async () => {
  const load = vi.spyOn(ringtone, 'load')
  vi.spyOn(HTMLMediaElement.prototype, 'play').mockRejectedValueOnce(new DOMException('', 'NotAllowedError'))
  askForSound()
  await phone.wait()
  expect(load).not.toHaveBeenCalled()
  dispatchEvent(new Event('click'))
  expect(load).toHaveBeenCalled()
})
