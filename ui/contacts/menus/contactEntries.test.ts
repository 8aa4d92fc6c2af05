// @vitest-environment happy-dom
import '#ui/testing/store.ts'
import { beforeEach, expect, test, vi } from 'vitest'
import { callmanager } from '#ui/calls/engine/callmanager/callmanager.store.ts'
import { contactEntries } from '#ui/contacts/menus/contactEntries.ts'
import { mailtoLink } from '#ui/foundation/system/openEmailClient.ts'
import { Contact } from '#ui/state/directory/contact.ts'
import { emitter } from '#ui/state/session/proxyEvents.ts'
import { addModule, commit, dispatch } from '#ui/state/store.ts'
import { entryAt, textsOf } from '#ui/widgets/contextMenu/testing/menus.ts'

addModule('callmanager', callmanager)
const emit = vi.spyOn(emitter, 'emit').mockImplementation(() => undefined)
const colleague = new Contact({ user_id: 'u2', extension: '102' })
const work = { number: '5550100', label: 'work' }

beforeEach(() => commit('CLEAR_STATE'))

test.each([
  [colleague, ['Call with', 'Desk phone'], ['make-call-from', 'deskphone', '102']],
  [
    new Contact({ extension: '102', mobile_phones: [{ 5550199: 'Car' }] }),
    ['Call with', 'Softphone', '102 (extension)'],
    ['make-call-from', 'softphone', '102'],
  ],
  [{ id: 1, phones: [work] }, ['Call'], ['make-call', '5550100']],
  [{ id: 1, phones: [work, { number: '5550101' }] }, ['Call', '5550101 (Other)'], ['make-call', '5550101']],
  [
    { id: 1, phones: [work, { number: '5550101' }] },
    ['Call with', 'Desk phone', '5550100 (Work)'],
    ['make-call-from', 'deskphone', '5550100'],
  ],
])('%#: the way through the menu decides number and device', (contact, [first = '', ...rest], command) => {
  entryAt(contactEntries(contact), first, ...rest).choose?.()
  expect(emit.mock.lastCall).toEqual(command)
})

test('an access code is offered only where the PBX names it', () => {
  commit('SET_CORVANE_CONFIG', [{ name: 'cmd_vm_transfer', value: '125' }])
  const entries = contactEntries(colleague)
  expect(textsOf(entries)).not.toContain('Monitor calls')
  entryAt(entries, 'Voicemail').choose?.()
  expect(emit.mock.lastCall).toEqual(['make-call', '*125102'])
})

test('no entry leads to a chat that the PBX has switched off', () => {
  expect(textsOf(contactEntries(colleague))).toContain('Chat')
  commit('SET_CORVANE_CONFIG', [{ name: 'chat_enabled', value: '0' }])
  expect(textsOf(contactEntries(colleague))).not.toContain('Chat')
})

test('a call can wait for somebody who is on the phone', async () => {
  expect(textsOf(contactEntries(colleague))).not.toContain('Call when available')
  const info = { ex: '102', sc: 0, sm: '', os: 1, ds: 1, ms: 0, ws: 0, si: 5 as const }
  await dispatch('presence/updateExtensionPresence', { info })
  expect(textsOf(contactEntries(colleague))).toContain('Call when available')
})

test('somebody without number and address has a menu that says so', () => {
  expect(contactEntries({ id: 1, first_name: 'Ana' })).toEqual([{ text: 'No actions available' }])
})

test("an address can't add headers to the mail", () => {
  expect(mailtoLink('a@b.test?bcc=c@d.test&body=x')).toBe('mailto:a@b.test%3Fbcc%3Dc@d.test%26body%3Dx')
})
