// An external contact as screens may rely on it: every text a text, every list a list.
import {
  EmailType,
  PhoneType,
  type ExternalContact,
  type ExternalContactsResponse,
} from '#ui/contacts/contacts.wire.ts'
import {
  hasTexts,
  isRecord,
  lineOrEmpty,
  listOrEmpty,
  nameOrEmpty,
  textOrEmpty,
} from '#ui/foundation/checks.ts'

const LINES = ['first_name', 'last_name', 'company', 'fb_user_id', 'contact_owner_name', 'updated_by']

export function readContact(record: unknown): ExternalContact {
  if (!hasTexts(record, 'id')) throw new TypeError('The answer is no contact')
  const lines = Object.fromEntries(LINES.map((name) => [name, lineOrEmpty(record[name])]))
  return {
    ...record,
    ...lines,
    notes: textOrEmpty(record.notes),
    phones: listOrEmpty(record.phones)
      .filter((phone) => hasTexts(phone, 'number'))
      .map((phone) => ({
        ...phone,
        number: lineOrEmpty(phone.number),
        label: phone.label || PhoneType.WORK,
      })),
    emails: listOrEmpty(record.emails)
      .filter((email) => hasTexts(email, 'email'))
      .map((email) => ({
        ...email,
        email: lineOrEmpty(email.email),
        label: email.label || EmailType.BUSINESS,
      })),
    department_ids: listOrEmpty(record.department_ids).map(String),
  } as unknown as ExternalContact
}

/** Takes a page, or the bare list that some servers answer a search with. */
export function readContacts(answer: unknown): ExternalContactsResponse {
  const page = Array.isArray(answer) ? { contacts: answer, has_more: false } : answer
  if (!isRecord(page)) throw new TypeError('The answer holds no contacts')
  const records = listOrEmpty(page.contacts).filter((record) => hasTexts(record, 'id'))
  return { contacts: records.map(readContact), has_more: page.has_more === true }
}

export const fullNameOf = ({
  first_name,
  last_name,
}: Pick<ExternalContact, 'first_name' | 'last_name'>): string =>
  nameOrEmpty(`${first_name} ${last_name}`.replaceAll(/\s+/g, ' ').trim())
