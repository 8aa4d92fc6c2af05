// @vitest-environment happy-dom
// The user's own ringtone.
import '#ui/testing/store.ts'
import { expect, test, vi } from 'vitest'
import { ringtoneSource } from '#ui/calls/engine/sounds/ringtoneSource.ts'
import { store } from '#ui/state/store.ts'

test('a file is decoded once, told from another by all its data, and released when it is no longer wanted', () => {
  const revoke = vi.spyOn(URL, 'revokeObjectURL')
  const sourceOf = (ringtoneType: string, payload: string) => {
    const customRingtoneData = `data:audio/wav;base64,${'AAAA'.repeat(40)}${payload}`
    Object.assign(store.state.preferences.phone, { ringtoneType, customRingtoneData })
    return ringtoneSource()
  }
  const first = sourceOf('custom', 'BBBB')
  expect(sourceOf('custom', 'BBBB')).toBe(first)
  const second = sourceOf('custom', 'CCCC')
  expect(second).not.toBe(first)
  expect(sourceOf('default', 'CCCC')).toMatch(/ring\.mp3/)
  expect(revoke.mock.calls).toEqual([[first], [second]])
})
