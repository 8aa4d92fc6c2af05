// Which end of a form leaves its values to the next one.
import '#ui/testing/store.ts'
import { expect, onTestFinished, test } from 'vitest'
import { effectScope } from 'vue'
import { allowSignIn, setDontReconnect } from '#ui/session/identity/reconnect.ts'
import { SocketState } from '#ui/state/session/socket.ts'
import { commit } from '#ui/state/store.ts'
import { useFormDraft } from '#ui/widgets/forms/formDraft.ts'

test.each([
  { end: 'a lost link', found: 'Ida' },
  { end: 'a sign-out', found: '' },
  { end: 'its user, who goes elsewhere', found: '' },
])('a form that ends by $end', ({ end, found }) => {
  onTestFinished(allowSignIn)
  const open = () => {
    commit('socket/SET_SOCKET_STATE', SocketState.AUTHORIZED)
    const scope = effectScope()
    return { scope, ...scope.run(() => useFormDraft('contact', () => ({ name: '' })))! }
  }
  const { scope, values } = open()
  values.value.name = 'Ida'
  if (end === 'a sign-out') setDontReconnect()
  if (!end.includes('user')) commit('socket/LOGOUT')
  scope.stop()

  const next = open()
  expect([next.values.value.name, next.isInterrupted]).toEqual([found, found !== ''])
  next.scope.stop()
  expect(open().values.value.name).toBe('')
})
