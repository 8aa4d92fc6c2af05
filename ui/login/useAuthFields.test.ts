// @vitest-environment happy-dom
// What the sign-in form keeps of what is typed into it.
import '#ui/testing/store.ts'
import { afterEach, expect, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { dispatch, store } from '#ui/state/store.ts'
import { loginState } from '#ui/login/engine/loginState.ts'
import { useAuthFields } from './useAuthFields.ts'

const untouched = loginState.value
const scope = effectScope()
afterEach(() => {
  scope.stop()
  loginState.value = untouched
  vi.useRealTimers()
})

test('what was typed is kept after a while, but never over a first password chosen since', async () => {
  vi.useFakeTimers()
  const fields = scope.run(() => useAuthFields(() => undefined))!
  const kept = () => store.getters['socket/getDecodedUserPassword']

  fields.password.value = 'given'
  void fields.keepTyped()
  await vi.advanceTimersByTimeAsync(1000)
  expect(kept()).toBe('given')

  void fields.keepTyped()
  loginState.value = Object.assign(Object.create(untouched) as typeof untouched, {
    value: 'firstTimeLogin',
    matches: (state: unknown) => state === 'firstTimeLogin',
  })
  await dispatch('socket/storeUserPassword', 'chosen')
  await vi.advanceTimersByTimeAsync(1000)
  expect(kept()).toBe('chosen')
})
