// @vitest-environment happy-dom
// Which files become the ringtone.
import '#ui/testing/store.ts'
import { expect, test, vi } from 'vitest'
import { saveRingtoneFile } from '#ui/preferences/phone/ringtoneFile.ts'
import { store } from '#ui/state/store.ts'

const setSettingValue = vi.hoisted(() => vi.fn(() => Promise.resolve()))
vi.mock('#ui/storage/databaseServiceFactory.ts', () => ({
  DatabaseServiceFactory: { get: () => ({ setSettingValue }) },
}))

const LIMIT = 2 * 1024 * 1024
const file = (name: string, type: string, size = 4) => new File([new Uint8Array(size)], name, { type })

test.each([
  [file('BELL.MP3', ''), /^$/],
  [file('bell.flac', 'audio/flac', LIMIT), /^$/],
  [file('mp3.txt', 'text/plain'), /isn't a sound file/],
  [file('long.wav', 'audio/wav', LIMIT + 1), /at most 2 MB/],
])('$name', async (given, failure) => {
  const answer = await saveRingtoneFile(given)
  expect(answer).toMatch(failure)
  expect(store.state.preferences.phone.customRingtoneName === given.name).toBe(answer === '')
})

test('a file that only looks like a sound is refused', async () => {
  vi.spyOn(HTMLMediaElement.prototype, 'play').mockRejectedValueOnce(
    new DOMException('', 'NotSupportedError'),
  )
  expect(await saveRingtoneFile(file('broken.mp3', 'audio/mpeg'))).toMatch(/can't be played/)
})

test('a database that fails is reported', async () => {
  setSettingValue.mockRejectedValueOnce(new Error('disk full'))
  expect(await saveRingtoneFile(file('bell.ogg', ''))).toMatch(/couldn't be saved/)
})
