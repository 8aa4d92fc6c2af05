// Single questions to the contact book. If one gets no answer, the conversation shows what its own service knows.
import type { ExternalContact } from '#ui/contacts/contacts.wire.ts'
import { ContactService } from '#ui/contacts/engine/contactService.ts'
import { PAGE_SIZE } from '#ui/contacts/linking/useBookSearch.ts'
import { logger } from '#ui/foundation/logger.ts'

async function fromBook<Answer>(what: string, ask: (book: ContactService) => Promise<Answer>) {
  try {
    return await ask(ContactService.getInstance())
  } catch (error) {
    logger.app.warn(`[linking] ${what}`, { error: String(error) })
    return undefined
  }
}

export const fetchContact = (id: string): Promise<ExternalContact | undefined> =>
  fromBook('failed to fetch the contact', (book) => book.getContact(id))

export async function fetchPhoneMatches(number: string): Promise<ExternalContact[] | undefined> {
  const found = await fromBook('the search for a number failed', (book) =>
    book.searchContactsByField('phone', number, PAGE_SIZE),
  )
  return found?.contacts
}
