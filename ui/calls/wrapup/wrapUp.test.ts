// @vitest-environment happy-dom
// What becomes of a wrap-up after Save was pressed.
import '#ui/testing/store.ts'
import '#ui/calls/engine/register.ts'
import { nextTick, reactive } from 'vue'
import { expect, test, vi } from 'vitest'
import { heldCall } from '#ui/calls/engine/testing/heldCall.ts'
import QueueForms from '#ui/calls/wrapup/QueueForms.vue'
import { CallState } from '#ui/session/calls.wire.ts'
import { emitter } from '#ui/state/session/proxyEvents.ts'
import { commit, store } from '#ui/state/store.ts'
import { mount } from '#ui/testing/mount.ts'

vi.mock('#ui/session/link/link.ts', async (load) => ({
  ...(await load<object>()),
  currentLink: () => ({}),
  send: () => undefined,
}))

const queue_dispositions = [{ id: '1', name: 'Solved', hotkey: 'a', color: '' }]
commit('SET_QUEUES', [{ number: '501', name: 'Support', queue_dispositions }])

async function wrapUp(uid: string) {
  const agent = { id: 'Agent/1', queue: 'Support', q_caller_uid: uid, survey_enabled: false }
  const callSession = reactive(heldCall(uid, { state: CallState.WRAP_UP, agent }))
  commit('callmanager/ADD_CALL_SESSION', callSession as never)
  const { root, unmount } = mount(QueueForms, { callSession, hasRoom: true })
  await nextTick()
  const buttons = () => [...root.querySelectorAll<HTMLElement>('.save button')]
  return { buttons, labels: () => buttons().map(({ textContent }) => textContent.trim()), unmount }
}

const isThere = (uid: string) => store.getters['callmanager/getCallSessionByUid'](uid) !== undefined

test('each answer is for the call that was saved, whatever the agent has gone on to', async () => {
  const first = await wrapUp('a')
  first.buttons()[0]?.click()
  first.unmount()
  const second = await wrapUp('b')
  second.buttons()[0]?.click()
  emitter.emit('got-disposition-response', 1)
  await vi.waitUntil(() => !isThere('a'))
  expect(isThere('b')).toBe(true)

  // The PBX may refuse a disposition so long after the call. Then the wrap-up can be closed without one.
  expect(second.labels()).toEqual(['Save and close'])
  emitter.emit('got-disposition-response', 0)
  await vi.waitUntil(() => second.labels().length > 1)
  expect(second.labels()).toEqual(['Close', 'Save and close'])
  second.buttons()[0]?.click()
  expect(isThere('b')).toBe(false)
})
