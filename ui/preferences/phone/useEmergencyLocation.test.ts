// With which address a typed floor and room are saved.
import '#ui/testing/store.ts'
import { beforeEach, expect, onTestFinished, test } from 'vitest'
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
  return scope.run(useEmergencyLocation)!
}

beforeEach(() => {
  commit('CLEAR_STATE')
  localStorage.clear()
  session.currentUserId = 'nora'
})

test('each letter is saved at once, with the address that it was typed for', () => {
  const { addressId, typed, enter } = openPage()
  addressId.value = '1'
  enter('floor', '7')
  enter('room', '12')
  addressId.value = 'annex'
  expect(typed).toEqual({ floor: '', room: '' })
  enter('floor', '2')
  // A lost link and a sign-out empty the store.
  commit('CLEAR_STATE')
  expect(stored()).toEqual([
    ['1', { floor: '7', room: '12' }],
    ['annex', { floor: '2', room: '' }],
  ])
})
