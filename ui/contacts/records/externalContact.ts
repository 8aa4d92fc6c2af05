// Reads external contacts so that screens can rely on them: every text is a text, every list a list.
import {
  EmailType,
  PhoneType,
  type ExternalContact,
  type ExternalContactsResponse,
} from '#ui/contacts/contacts.wire.ts'
import { isRecord, lineOrEmpty, nameOrEmpty, textOrEmpty } from '#ui/foundation/checks.ts'
import { hasForm, type Form } from '#ui/foundation/forms.ts'

const LINES = ['first_name', 'last_name', 'company', 'fb_user_id', 'contact_owner_name', 'updated_by']

interface Entries {
  phones: Partial<ExternalContact['phones'][number]>[]
  emails: Partial<ExternalContact['emails'][number]>[]
}

const contactForm: Form = {
  texts: ['id'],
  maybeTexts: [...LINES, 'notes'],
  numbers: ['updated_date_time'],
  textLists: ['department_ids'],
  lists: {
    phones: { texts: ['number'], maybeTexts: ['label'] },
    emails: { texts: ['email'], maybeTexts: ['label'] },
  },
  maybeRecords: { permissions: { flags: ['edit', 'delete', 'scopeChange', 'merge'] } },
}

export function readContact(record: unknown): ExternalContact {
  if (!hasForm(record, contactForm)) throw new TypeError('The answer is no contact')
  const lines = Object.fromEntries(LINES.map((name) => [name, lineOrEmpty(record[name])]))
  const { phones, emails } = record as unknown as Entries
  return {
    ...record,
    ...lines,
    notes: textOrEmpty(record.notes),
    phones: phones.map((phone) => ({
      ...phone,
      number: lineOrEmpty(phone.number),
      label: phone.label || PhoneType.WORK,
    })),
    emails: emails.map((email) => ({
      ...email,
      email: lineOrEmpty(email.email),
      label: email.label || EmailType.BUSINESS,
    })),
  } as unknown as ExternalContact
}

/** Reads a page of contacts, or the bare list with which some servers answer a search. */
export function readContacts(answer: unknown): ExternalContactsResponse {
  const page = Array.isArray(answer) ? { contacts: answer } : answer
  if (!isRecord(page) || !hasForm(page, { lists: { contacts: contactForm }, flags: ['has_more'] }))
    throw new TypeError('The answer holds no contacts')
  return { contacts: (page.contacts as unknown[]).map(readContact), has_more: page.has_more === true }
}

export const fullNameOf = ({
  first_name,
  last_name,
}: Pick<ExternalContact, 'first_name' | 'last_name'>): string =>
  nameOrEmpty(`${first_name} ${last_name}`.replaceAll(/\s+/g, ' ').trim())
