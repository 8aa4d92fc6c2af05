// Two tabs of the browser edition: the one that signed in last has the session.
import '#ui/testing/page.ts'
import { expect, test, vi } from 'vitest'
import { claimWebSession, releaseWebSession, watchWebSession } from '#ui/session/link/webSession.ts'
import { wasDisplacedByNewerSession } from '#ui/session/identity/reconnect.ts'

const OWNER = 'web-session-owner'
const otherTab = (owner: string | null) => {
  if (owner === null) localStorage.removeItem(OWNER)
  else localStorage.setItem(OWNER, owner)
  dispatchEvent(Object.assign(new Event('storage'), { key: OWNER }))
}

test('a tab leaves when another signs in, not when another signs out', () => {
  const leave = vi.fn()
  watchWebSession(leave)
  otherTab('before')
  claimWebSession('mine')
  otherTab(null)
  expect([leave.mock.calls.length, wasDisplacedByNewerSession()]).toEqual([0, false])

  otherTab('theirs')
  expect([leave.mock.calls.length, wasDisplacedByNewerSession()]).toEqual([1, true])
  releaseWebSession()
  expect(localStorage.getItem(OWNER)).toBe('theirs')
  otherTab('somebody else’s')
  expect(leave).toHaveBeenCalledOnce()
})
