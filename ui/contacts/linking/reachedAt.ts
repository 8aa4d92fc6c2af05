// The first numbers and addresses of a contact, which tell it from a namesake.
import type { ExternalContact } from '#ui/contacts/contacts.wire.ts'
import { readableNumber } from '#ui/state/directory/phoneNumber.ts'

/** How many numbers and addresses are shown, since a contact may have thousands. */
const FIRST = 2

export const reachedAt = ({ phones = [], emails = [] }: Partial<ExternalContact>): string =>
  [
    ...phones.slice(0, FIRST).map(({ number }) => readableNumber(number)),
    ...emails.slice(0, FIRST).map(({ email }) => email),
  ].join(', ')
