// @vitest-environment happy-dom
import '#ui/testing/store.ts'
import '#ui/calls/engine/register.ts'
import { expect, test } from 'vitest'
import { nextTick } from 'vue'
import ContactTab from '#ui/contacts/colleague/ContactTab.vue'
import { commit } from '#ui/state/store.ts'
import { mount } from '#ui/testing/mount.ts'

test('a number that is nobody’s any more says that there is no chat, once the directory has come', async () => {
  const { root } = mount(ContactTab, { extension: '103' })
  expect(root.textContent).not.toContain('unavailable')
  commit('SET_CONTACTS', [])
  await nextTick()
  expect(root.textContent).toContain('Chat is unavailable for this extension')
})
