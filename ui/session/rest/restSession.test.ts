// A session that has neither a password nor tokens for the REST API, as after a reload during its sign-in.
import '#ui/testing/store.ts'
import { afterEach, expect, test, vi } from 'vitest'
import { toast } from '#ui/kit/feedback/toast.ts'
import { TokenStorageService } from '#ui/session/identity/tokenStorageService.ts'
import { AuthService } from '#ui/session/rest/authService.ts'
import { startRestSession } from '#ui/session/rest/restSession.ts'
import { session } from '#ui/state/session/session.ts'

afterEach(() => {
  localStorage.clear()
  vi.restoreAllMocks()
})

test.each([
  ['nora', []],
  ['tomasz', [[expect.stringContaining('Sign out and in again')]]],
])("with Nora's token stored and no password, %s is told only what concerns them", async (user, told) => {
  const error = vi.spyOn(toast, 'error').mockReturnValue('')
  TokenStorageService.setAccessToken('nora', 'token')
  session.currentUserId = user
  const { loginEnded, stop } = startRestSession(new AuthService())
  await loginEnded
  stop()
  expect(error.mock.calls).toEqual(told)
})
