// The rules for numbers: their one written form, whose they are, and which of a contact's take messages.
import { getPhoneTypeLabel } from '#ui/contacts/records/labels.ts'
import type { SMSConversation } from '#ui/sms/records/sms.ts'
import type { Contact } from '#ui/state/directory/contact.ts'
import { parseNumber } from '#ui/state/directory/phoneNumber.ts'
import { store } from '#ui/state/store.ts'

/** The number in its international form (E.164); null if it isn't valid. */
export function normalizeToE164(text?: string | null): string | null {
  const parsed = parseNumber(text ?? '')
  return parsed?.isValid() ? parsed.number : null
}

export const isValidE164Format = (text: string): boolean => normalizeToE164(text) !== null

/** Whether a user may have several sending numbers, as from version 8.1 on. An unknown version counts as older. */
export const isPbx81OrNewer = (version = store.state.corvaneInfo?.version ?? ''): boolean =>
  /^\d/.test(version) && version.localeCompare('8.1', 'en', { numeric: true }) >= 0

/** The colleagues who list the number, as it is written or in E.164. */
function storedNumbers(number: string): Contact[] {
  // A text with only digits after its plus sign is in E.164 already, or not valid. The parser, which is slow in a
  // search through all rows, can be left out.
  const forms = /^\+\d+$/.test(number) ? [number] : [number, normalizeToE164(number)]
  return [
    ...new Set(forms.flatMap((form) => (form ? (store.state.contacts?.getByPhoneNumber(form) ?? []) : []))),
  ]
}

export interface SmsNumberInfo {
  isSharedDID: boolean
  contact: Contact | undefined
  sharedDIDContacts: Contact[]
}

export function getSmsNumberInfo(number: string): SmsNumberInfo {
  const owners = storedNumbers(number)
  const isShared = owners.length > 1
  return { isSharedDID: isShared, contact: owners[0], sharedDIDContacts: isShared ? owners : [] }
}

export const isSharedDID = (number: string): boolean => storedNumbers(number).length > 1

/** The one colleague who has the conversation's number. */
export function localContactData({ remote_number }: SMSConversation): Contact | undefined {
  const [owner, another] = storedNumbers(remote_number)
  return another ? undefined : owner
}

/** The colleague whom the user picked when starting the conversation. */
export function selectedColleague({
  selected_internal_contact_id: id,
}: SMSConversation): Contact | undefined {
  const { contacts } = store.state
  return id ? (contacts?.getByUserId(id) ?? contacts?.getByExtension(id)) : undefined
}

/** A colleague or an external contact. */
export interface SmsContact {
  readonly name?: string
  readonly first_name?: string
  readonly last_name?: string
  readonly user_id?: string
  readonly extension?: string
  readonly avatar?: string
  readonly phoneNumbers?: readonly { number: { number: string }; description: string }[]
  readonly phones?: readonly { number: string; label?: string }[]
}

/** A contact's numbers, each once, with their labels. */
export function getSmsPhoneOptions({ phoneNumbers = [], phones = [] }: SmsContact) {
  const all = [
    ...phoneNumbers.map(({ number, description }) => ({ value: number.number, label: description })),
    ...phones.map(({ number, label }) => ({ value: number, label: getPhoneTypeLabel(label) })),
  ]
  return all.filter(({ value }, at) => value && all.findIndex((other) => other.value === value) === at)
}

export const contactHasSmsNumbers = (contact: SmsContact): boolean => getSmsPhoneOptions(contact).length > 0
