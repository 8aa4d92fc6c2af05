// What a contact card shows of somebody, and how the records of the directory and the contact book become that.
import type { ExternalContact } from '#ui/contacts/contacts.wire.ts'
import { fullNameOf } from '#ui/contacts/records/externalContact.ts'
import type { Contact } from '#ui/state/directory/contact.ts'

/** The person on a card. A field that is absent or empty has no line. */
export interface CardPerson {
  name: string
  /** The photo's address. */
  avatar?: string
  extension?: string
  phones?: readonly string[]
  emails?: readonly string[]
  departments?: readonly string[]
  facebookUserId?: string
  /** The company's number or page to which they wrote. */
  receivedAt?: string
  company?: string
  /** "lead" for a lead; anything else is a customer. */
  type?: string
  /** The person is in no list of contacts, and the card says so. */
  isUnknown?: boolean
}

export function cardOfColleague(colleague: Contact): CardPerson {
  const { name, avatar, extension, email, departments, smsNumbers, mobile_phones } = colleague
  const numbers = [
    ...smsNumbers.map(({ number }) => number),
    ...mobile_phones.flatMap((one) => Object.keys(one)),
  ]
  return { name, avatar, extension, departments, phones: [...new Set(numbers)], emails: [email] }
}

export const cardOfExternalContact = (contact: ExternalContact): CardPerson => ({
  name: fullNameOf(contact),
  phones: contact.phones.map(({ number }) => number),
  emails: contact.emails.map(({ email }) => email),
  facebookUserId: contact.fb_user_id,
  company: contact.company,
  type: contact.type,
})
