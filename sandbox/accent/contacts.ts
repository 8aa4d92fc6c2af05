// The contact book's second way of speaking over its REST API, and the exact form of its requests.
import { z } from 'zod'
import { CONTACTS_PATH, ContactType, EmailType, PersonType, PhoneType } from '#ui/contacts/contacts.wire.ts'
import {
  all,
  asDigit,
  asNumber,
  asText,
  eachAsNumber,
  emptyAsNull,
  inside,
  oneAsRecord,
  recordsOf,
  withoutEmpty,
  type Fields,
} from './fields.ts'
import { id, text, texts } from './requests.ts'

const contact = all(
  inside('permissions', asDigit('edit', 'delete', 'scopeChange', 'merge')),
  inside('phones', (phone) => phone.label === 'other' && Object.assign(phone, { label: 'satellite' })),
  eachAsNumber('department_ids'),
  asNumber('id'),
  asText('updated_date_time'),
  emptyAsNull('company', 'fb_user_id', 'updated_by', 'emails'),
  withoutEmpty('department_ids', 'last_name', 'notes'),
  oneAsRecord('phones'),
)

/** The names of a job's own fields may be in either case. */
const job = (fields: Fields): void => {
  asText('id', 'total', 'completed', 'finished_at')(fields)
  for (const [name, value] of Object.entries(fields)) {
    Reflect.deleteProperty(fields, name)
    fields[name.replaceAll(/_([a-z])/g, (_, letter: string) => letter.toUpperCase())] = value
  }
}

const rights = asDigit('create', 'csv')

const answer = all(
  inside('contacts', contact),
  inside('jobs', job),
  (said) => {
    // A conversation without a contact may say so by an empty link.
    if (Array.isArray(said.objects) && said.objects.length === 0)
      said.objects = [{ contact_id: null, unlinked: false }]
  },
  inside('objects', asNumber('contact_id'), asDigit('unlinked')),
  inside('activities', asText('date', 'duration', 'closed_time'), asDigit('answered', 'has_recording')),
  inside('global', rights),
  inside('private', rights),
  inside('department', asNumber('id'), inside('permissions', rights)),
  asDigit('has_more'),
  emptyAsNull('contacts', 'jobs', 'objects', 'activities', 'department'),
  oneAsRecord('jobs', 'objects', 'department', 'contacts'),
)

export const isOfContacts = (path: string): boolean => path.includes(CONTACTS_PATH)

export function contactsForm(json: string): string {
  const said: unknown = JSON.parse(json)
  for (const record of recordsOf(said)) {
    answer(record)
    if ('file_name' in record) job(record)
    else if ('last_name' in record) contact(record)
  }
  return JSON.stringify(said)
}

const fields = {
  type: z.enum(PersonType),
  first_name: text,
  last_name: text,
  scope: z.enum(ContactType),
  company: text,
  fb_user_id: text,
  phones: z.array(z.strictObject({ number: id, label: z.enum(PhoneType) })),
  emails: z.array(z.strictObject({ email: id, label: z.enum(EmailType) })),
  notes: text,
  department_ids: texts.optional(),
}
const written = z.strictObject(fields)
const link = z.strictObject({ contact_id: id, channel: id, conversation_id: id, customer_id: id })
const search = z.strictObject({ field: id, query: text, limit: z.int() })
const merge = z.strictObject({ contact: z.strictObject({ id, ...fields }), merged_from: texts.min(1) })

/** The form of what is sent to a path; undefined where it is no JSON. */
export function contactsBody(path: string): z.ZodType | undefined {
  const [, place = ''] = path.split(CONTACTS_PATH)
  if (place.startsWith('/csv')) return undefined
  if (place.startsWith('/merge/')) return merge
  return { '/link': link, '/search': search }[place] ?? written
}
