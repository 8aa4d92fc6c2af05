// @vitest-environment happy-dom
// Trouble with the database file in the middle of a session.
import '#ui/testing/desktopPage.ts'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { nextTick, reactive } from 'vue'
import { heldCall } from '#ui/calls/engine/testing/heldCall.ts'
import type { CallSession } from '#ui/calls/engine/records/callSession.ts'
import { toast } from '#ui/kit/feedback/toast.ts'
import { CvproxyManager } from '#ui/session/cvproxyManager.ts'
import { applyAuthResponse } from '#ui/session/handshake/signInCompletion.ts'
import { shouldReconnect } from '#ui/session/identity/reconnect.ts'
import { currentLink } from '#ui/session/link/link.ts'
import { fakeEngine, fakeProxy } from '#ui/session/testing/fakeProxy.ts'
import { noteTrouble } from '#ui/storage/damage.ts'

const callSessions = reactive<CallSession[]>([])
fakeEngine('callManager', { callSessions: callSessions as CallSession[] })
fakeEngine('login', { getSnapshot: () => ({ value: 'loggedIn', context: {} }) as never })
for (const name of ['chatDatabase', 'notifications', 'softphone'] as const) fakeEngine(name)
const told = vi.spyOn(toast, 'error').mockReturnValue('')

const signIn = async () => {
  await fakeProxy.connect()
  await applyAuthResponse({
    varnok_sessionID: 's',
    email: 'nora@larkfield.test',
    chat_user_id: 'nora',
    extension: '101',
    secret: 'phone',
  })
}
const fail = async (message: string) => {
  expect(() => noteTrouble('nora.db', new Error(message))).toThrow(message)
  await nextTick()
}

beforeEach(async () => {
  vi.useFakeTimers({ now: Date.now() })
  told.mockClear()
  localStorage.clear()
  await signIn()
})
afterEach(() => {
  CvproxyManager.handleLogout()
  vi.useRealTimers()
})

test('a full disk is told once in a session', async () => {
  for (let writes = 0; writes < 3; writes++) await fail('database or disk is full')
  expect(told).toHaveBeenCalledOnce()
  expect(currentLink()).not.toBeNull()
})

test('a damaged file begins the session anew after the call and the sentence, but not again and again', async () => {
  await fail('database disk image is malformed')
  // The damage may have been found while a message was being sent, so the link stays open for a while.
  expect(currentLink()).not.toBeNull()
  callSessions.push(heldCall('a'))
  await vi.advanceTimersByTimeAsync(3000)
  expect(currentLink()).not.toBeNull()
  dispatchEvent(new KeyboardEvent('keydown', { key: 'a' }))
  callSessions.pop()
  await nextTick()
  expect(currentLink()).not.toBeNull()
  await vi.advanceTimersByTimeAsync(3000)
  expect([currentLink(), shouldReconnect()]).toEqual([null, true])

  await signIn()
  dispatchEvent(new KeyboardEvent('keydown', { key: 'a' }))
  await vi.advanceTimersByTimeAsync(3000)
  expect(currentLink()).not.toBeNull()
  expect(told).toHaveBeenCalledOnce()
})
