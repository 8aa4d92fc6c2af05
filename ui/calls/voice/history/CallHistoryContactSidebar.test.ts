// @vitest-environment happy-dom
import '#ui/testing/store.ts'
import { expect, test, vi } from 'vitest'
import { shallowReactive } from 'vue'
import type { CallContactRecord } from '#ui/calls/callHistory.wire.ts'
import { CallHistoryItem } from '#ui/calls/records/callHistoryItem.ts'
import CallHistoryContactSidebar from '#ui/calls/voice/history/CallHistoryContactSidebar.vue'
import type { ExternalContact } from '#ui/contacts/contacts.wire.ts'
import { ContactService } from '#ui/contacts/engine/contactService.ts'
import { readContact } from '#ui/contacts/records/externalContact.ts'
import { Contact } from '#ui/state/directory/contact.ts'
import { commit } from '#ui/state/store.ts'
import { mount } from '#ui/testing/mount.ts'

const settled = () => new Promise((resolve) => setTimeout(resolve))
const getContact = vi.spyOn(ContactService.getInstance(), 'getContact')

function entry(remoteNumber: string, contact_info?: CallContactRecord) {
  const rest = { remoteName: '', duration: 0, timestamp: 0, direction: 0, type: 0 } as const
  return { call: new CallHistoryItem({ id: remoteNumber, remoteNumber, contact_info, ...rest }) }
}

test("a late answer isn't shown for the next entry, and a failed one leaves what the entry says", async () => {
  const late = Promise.withResolvers<ExternalContact>()
  getContact.mockReturnValueOnce(late.promise).mockRejectedValueOnce(new Error('Down'))
  const props = shallowReactive<Record<string, unknown>>(entry('555', { source: 'plm', id: '1' }))
  const { root } = mount(CallHistoryContactSidebar, props)
  Object.assign(props, entry('777', { source: 'plm', id: '2', name: 'Oliver' }))
  await settled()
  late.resolve(readContact({ id: '1', first_name: 'Helga' }))
  await settled()
  const lines = () => [...root.querySelectorAll('.profile, .fact-row')].map((line) => line.textContent.trim())
  expect(lines()).toEqual(['Oliver', '777'])

  commit('SET_CONTACTS', [new Contact({ user_id: 'amara', extension: '103', name: 'Amara Okonkwo' })])
  Object.assign(props, entry('103'))
  await settled()
  expect(lines()[0]).toContain('Amara Okonkwo')
})

test("a contact's address can't add recipients to the mail", async () => {
  getContact.mockResolvedValueOnce(readContact({ id: '1', emails: [{ email: 'a@b.test?bcc=c@d.test' }] }))
  const { root } = mount(CallHistoryContactSidebar, entry('555', { source: 'plm', id: '1' }))
  await settled()
  expect(root.querySelector('a')?.href).toBe('mailto:a@b.test%3Fbcc%3Dc@d.test')
})
