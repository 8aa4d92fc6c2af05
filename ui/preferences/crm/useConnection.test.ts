// @vitest-environment happy-dom
// How a sign-in to a CRM can go wrong, and what its card says then.
import { answerOnce, local, manager } from '#ui/crm/engine/testing/localCrms.ts'
import { expect, onTestFinished, test, vi } from 'vitest'
import { useConnection } from '#ui/preferences/crm/useConnection.ts'

const connectionOf = (id: string) => useConnection(manager, local.control.get(id))

function stubPopup(isBlocked = false) {
  const popup = { opener: window, closed: false, location: { href: '' }, focus: vi.fn(), close: vi.fn() }
  const open = vi.spyOn(window, 'open').mockReturnValue(isBlocked ? null : (popup as unknown as Window))
  onTestFinished(() => open.mockRestore())
  return popup
}

test.each([
  [401, { error: 'internal_error' }, 'preferences.crm-invalid-credentials'],
  [403, { error: 'unauthorized_user' }, 'preferences.crm-invalid-credentials'],
  [502, {}, 'preferences.crm-login-try-again'],
  [403, {}, 'preferences.crm-connection-failed'],
  [200, { authorized: false }, 'preferences.crm-connection-failed'],
])('a password that is answered by %i %j keeps the form, with %s', async (status, body, text) => {
  const { connect, submit, failure, isAskingForPassword, isConnected } = connectionOf('quillbook')
  await connect()
  local.onTheWay = () => Response.json(body, { status })
  await submit({ username: '', password: 'guess' })
  expect([failure.value, isAskingForPassword.value, isConnected.value]).toEqual([text, true, false])
})

test('the sign-in page cannot reach the window that opened it, and a second press only shows it', async () => {
  const popup = stubPopup()
  const { connect } = connectionOf('tidewater')
  await connect()
  await connect()
  expect(popup).toMatchObject({
    opener: null,
    location: { href: expect.stringContaining('state=') as string },
  })
  expect(local.asked).toHaveLength(1)
})

test.each([
  ['the window is blocked', true, 0],
  ['the service gives no address', false, 1],
])('the card says that it failed when %s', async (_, isBlocked, closings) => {
  const popup = stubPopup(isBlocked)
  if (!isBlocked) answerOnce('POST', 500)
  const { connect, failure, isBusy } = connectionOf('tidewater')
  await connect()
  expect([failure.value, isBusy.value]).toEqual(['preferences.crm-connection-failed', false])
  expect(popup.close).toHaveBeenCalledTimes(closings)
})
