// Which end of a form leaves its values to the next one.
import '#ui/testing/store.ts'
import { expect, onTestFinished, test } from 'vitest'
import { effectScope } from 'vue'
import { forgetDrafts } from '#ui/foundation/drafts.ts'
import { leaveTexts, takeTexts } from '#ui/session/end/textsOverReload.ts'
import { allowSignIn, setDontReconnect } from '#ui/session/identity/reconnect.ts'
import { SocketState } from '#ui/state/session/socket.ts'
import { commit } from '#ui/state/store.ts'
import { useFormDraft, useInterruptedInput } from '#ui/widgets/forms/formDraft.ts'

test.each([
  { end: 'a lost link', form: 'Ida', search: 'Ida' },
  { end: 'a glance at something else', form: 'Ida', search: '' },
  { end: 'a reload', form: 'Ida', search: '' },
  { end: 'a sign-out', form: '', search: '' },
  { end: 'its own end, before it goes or after', form: '', search: '' },
])('$end', ({ end, ...found }) => {
  onTestFinished(allowSignIn)
  for (const [name, use] of Object.entries({ form: useFormDraft, search: useInterruptedInput })) {
    const open = () => {
      commit('socket/SET_SOCKET_STATE', SocketState.AUTHORIZED)
      const scope = effectScope()
      return { scope, ...scope.run(() => use(name, () => ({ name: '' })))! }
    }
    for (const isEarly of [true, false]) {
      const form = open()
      form.values.value.name = 'Ida'
      if (end === 'a reload') {
        leaveTexts('nora')
        // The next page has a form of its own.
        form.end()
      }
      if (end === 'a sign-out') setDontReconnect()
      if (end === 'a sign-out' || end === 'a lost link') commit('socket/LOGOUT')
      if (end.startsWith('its own') && isEarly) form.end()
      form.scope.stop()
      if (end.startsWith('its own')) form.end()
      if (end === 'a reload') {
        forgetDrafts()
        takeTexts('nora')
      }

      const next = open()
      const expected = found[name as keyof typeof found]
      expect([next.values.value.name, next.isInterrupted], name).toEqual([expected, expected !== ''])
      next.end()
      next.scope.stop()
      allowSignIn()
    }
  }
})
