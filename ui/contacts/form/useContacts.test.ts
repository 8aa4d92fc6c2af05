// @vitest-environment happy-dom
import '#ui/testing/store.ts'
import { expect, test, vi } from 'vitest'
import { createApp } from 'vue'
import { ContactService } from '#ui/contacts/engine/contactService.ts'
import { bodyOf, formOf } from '#ui/contacts/form/contactForm.ts'
import { useContacts } from '#ui/contacts/form/useContacts.ts'
import { readContact } from '#ui/contacts/records/externalContact.ts'
import { ApiError, type ApiResponse } from '#ui/session/rest/apiClient.ts'
import { contactServiceKey } from '#ui/session/rest/services.ts'

const answerOf = (status: number) => ({ status }) as ApiResponse

test.each([
  ['unanswered', undefined, 1],
  ['given up by a proxy', answerOf(504), 1],
  ['refused', answerOf(400), 2],
])('a new contact whose first try was %s reaches the book once', async (_, answer, times) => {
  const service = new ContactService()
  const fields = bodyOf(formOf({ first_name: 'Ida', last_name: 'Zorn' }))
  const saved = readContact({ ...fields, id: '7' })
  const cause = new ApiError('', { url: '' }, answer)
  const create = vi.spyOn(service, 'createContact').mockResolvedValue(saved)
  create.mockRejectedValueOnce(new Error('Failed', { cause }))
  vi.spyOn(service, 'getExternalContacts').mockResolvedValue({ contacts: [saved], has_more: false })
  const app = createApp({}).provide(contactServiceKey, service)
  const { createContact } = app.runWithContext(() => useContacts())

  await expect(createContact(fields)).rejects.toThrow('Failed')
  expect([await createContact(fields), create.mock.calls.length]).toEqual([saved, times])
})
