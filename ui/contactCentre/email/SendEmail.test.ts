// @vitest-environment happy-dom
// What a page that ends leaves of an answer to a mail.
import '#ui/testing/store.ts'
import { expect, test } from 'vitest'
import { openEmailForm } from '#ui/contactCentre/email/emailForm.ts'
import SendEmail from '#ui/contactCentre/email/SendEmail.vue'
import { ticketOf } from '#ui/contactCentre/engine/testing/fakeService.ts'
import { Ticket } from '#ui/contactCentre/engine/tickets/ticket.ts'
import { EmailActionEnum } from '#ui/contactCentre/records/emailAction.ts'
import { drafts, forgetDrafts } from '#ui/foundation/drafts.ts'
import { leaveTexts, takeTexts } from '#ui/session/end/textsOverReload.ts'
import { mount } from '#ui/testing/mount.ts'

test('an answer is left as it is written when the page ends, also by a shutdown that asks no page first', () => {
  const ticket = new Ticket(ticketOf('a', { channel: 'email' }))
  openEmailForm(ticket, EmailActionEnum.REPLY)
  const { root } = mount(SendEmail, { ticket })
  const text = root.querySelector('[contenteditable]')
  text?.append('Dear Ann')
  text?.dispatchEvent(new Event('input', { bubbles: true }))
  leaveTexts('nora')
  forgetDrafts()
  takeTexts('nora')
  expect(drafts.tickets.get('a')?.email?.html).toBe('Dear Ann')
})
