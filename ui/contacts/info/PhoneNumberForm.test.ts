// @vitest-environment happy-dom
import '#ui/testing/store.ts'
import { expect, test } from 'vitest'
import PhoneNumberForm from '#ui/contacts/info/PhoneNumberForm.vue'
import { SocketState } from '#ui/state/session/socket.ts'
import { commit } from '#ui/state/store.ts'
import { mount } from '#ui/testing/mount.ts'

test('what is half typed for one number waits for that one, and is not saved over another', () => {
  commit('socket/SET_SOCKET_STATE', SocketState.AUTHORIZED)
  function edit(num: string, desc: string, typed?: string): string[] {
    const { root, unmount } = mount(PhoneNumberForm, { edited: { num, desc } })
    const fields = [...root.querySelectorAll('input')]
    const shown = fields.map(({ value }) => value)
    if (typed) Object.assign(fields[0]!, { value: typed }).dispatchEvent(new Event('input'))
    unmount()
    return shown
  }
  edit('111', 'Boat', 'Yacht')
  expect([edit('222', 'Car'), edit('111', 'Boat')]).toEqual([
    ['Car', '222'],
    ['Yacht', '111'],
  ])
})
