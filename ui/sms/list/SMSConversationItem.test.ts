// @vitest-environment happy-dom
import '#ui/testing/store.ts'
import '#ui/sms/engine/register.ts'
import { expect, test } from 'vitest'
import SMSConversationItem from '#ui/sms/list/SMSConversationItem.vue'
import { SMS_CONTACT_PROVIDER_PLM, SmsContactSource } from '#ui/sms/sms.wire.ts'
import { Contact } from '#ui/state/directory/contact.ts'
import { commit, store } from '#ui/state/store.ts'
import { mount } from '#ui/testing/mount.ts'

test('the number tells customers of one name apart, and stands beside nobody else', () => {
  commit('SET_CONTACTS', [new Contact({ name: 'Cy Dahl', extension: '101' })])
  const people = [
    ['Ada Bell', '5550101'],
    ['Bo Lind', '5550102'],
    ['ada bell', '5550103'],
    // A colleague has that name, too.
    ['Cy Dahl', '5550104'],
    // The same customer, on another of the user's numbers.
    ['Bo Lind', '5550102'],
  ] as const
  const records = people.map(([name, remote_number], at) => ({
    id: `${at}`,
    remote_number,
    unread: 1,
    contact_info: [
      {
        source: SmsContactSource.PLM,
        provider_id: SMS_CONTACT_PROVIDER_PLM,
        object_type: null,
        object_id: `${at}`,
        name,
        company: '',
      },
    ],
  }))
  commit('sms/UPDATE_SESSIONS', records)
  const rows = store.state.sms.sessions.map(
    (conversation) => mount(SMSConversationItem, { conversation, collapsed: false }).root,
  )
  expect(rows.map((row) => row.querySelector('.sign')?.textContent)).toEqual([
    '(5550101)',
    undefined,
    '(5550103)',
    '(5550104)',
    undefined,
  ])
  // The tray's menu has only one line for each conversation, so the number stands behind the name there.
  const named = store.getters['sms/formattedUnreadSmsSessions'].map(({ name }) => name)
  expect(named.slice(0, 2)).toEqual(['Ada Bell (5550101)', 'Bo Lind'])
})
