// @vitest-environment happy-dom
import '#ui/testing/store.ts'
import '#ui/calls/engine/register.ts'
import { expect, test } from 'vitest'
import { endCallsWithPage } from '#ui/app/pageEnd.ts'
import { heldCall } from '#ui/calls/engine/testing/heldCall.ts'
import { CallState } from '#ui/session/calls.wire.ts'
import { fakeEngine, fakeProxy } from '#ui/session/testing/fakeProxy.ts'
import { commit } from '#ui/state/store.ts'

endCallsWithPage()

const { CONNECTED, WRAP_UP } = CallState

const asksBeforeItGoes = () => !dispatchEvent(new Event('beforeunload', { cancelable: true }))

test('a page asks before it goes in a call or in a wrap-up, also while the link is lost', () => {
  const add = (state: CallState, softphone: boolean) =>
    commit('callmanager/ADD_CALL_SESSION', heldCall('a', { state }, { softphone }))
  const end = () => commit('callmanager/REMOVE_CALL_SESSION_BY_UID', 'a')
  expect(asksBeforeItGoes()).toBe(false)
  add(CONNECTED, true)
  expect(asksBeforeItGoes()).toBe(true)
  end()
  // A call on a desk phone goes on without this page.
  add(CONNECTED, false)
  expect(asksBeforeItGoes()).toBe(false)
  end()
  add(WRAP_UP, false)
  expect(asksBeforeItGoes()).toBe(true)
  commit('CLEAR_STATE')
  expect(asksBeforeItGoes()).toBe(true)
  commit('CLEAR_STATE', 'user')
  expect(asksBeforeItGoes()).toBe(false)
})

test('what is written about the calls that end with the page is kept', async () => {
  await fakeProxy.connect()
  const { keepUnfinished } = fakeEngine('contactCentre')
  const calls = {
    talking: [CONNECTED, true],
    elsewhere: [CONNECTED, false],
    'wrapped up': [WRAP_UP, false],
  } as const
  for (const [uid, [state, softphone]] of Object.entries(calls))
    commit(
      'callmanager/ADD_CALL_SESSION',
      Object.assign(heldCall(uid, { state }, { softphone }), { subjectDraft: uid }),
    )
  dispatchEvent(new Event('pagehide'))
  const subjects = fakeProxy.heard().flatMap(({ subject }) => subject ?? [])
  expect(subjects).toEqual(['wrapped up', 'talking'])
  expect(keepUnfinished.mock.calls).toEqual([['cdr-wrapped up'], ['cdr-talking']])
})
