// With which address a typed floor and room are saved.
import '#ui/testing/store.ts'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { useEmergencyLocation } from '#ui/preferences/phone/useEmergencyLocation.ts'
import { session } from '#ui/state/session/session.ts'
import { commit } from '#ui/state/store.ts'

const stored = (): unknown =>
  JSON.parse(
    localStorage.getItem('preferences-phone-emergency-location-floor-and-room-overrides-nora') ?? '[]',
  )

function openPage() {
  const scope = effectScope()
  onTestFinished(() => scope.stop())
  return { ...scope.run(useEmergencyLocation)!, leave: () => scope.stop() }
}

beforeEach(() => {
  commit('CLEAR_STATE')
  localStorage.clear()
  session.currentUserId = 'nora'
  vi.useFakeTimers()
  return () => vi.useRealTimers()
})

test('after a pause, before another address is chosen, and on leaving: each with its own address', () => {
  const { addressId, typed, enter, leave } = openPage()
  addressId.value = '1'
  enter('floor', '7')
  vi.advanceTimersByTime(500)
  expect(stored()).toEqual([['1', { floor: '7', room: '' }]])
  enter('room', '12')
  addressId.value = 'annex'
  expect(typed).toEqual({ floor: '', room: '' })
  enter('floor', '2')
  leave()
  expect(stored()).toEqual([
    ['1', { floor: '7', room: '12' }],
    ['annex', { floor: '2', room: '' }],
  ])
})

test('a sign-out in the middle of typing does not wipe what was stored', () => {
  const { addressId, enter, saveNow, leave } = openPage()
  addressId.value = '1'
  enter('floor', '7')
  saveNow()
  enter('room', '1')
  commit('CLEAR_STATE')
  leave()
  vi.runAllTimers()
  expect(stored()).toEqual([['1', { floor: '7', room: '' }]])
})
