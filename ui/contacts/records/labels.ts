// What a contact's fields and their values are called, and the icons for the kinds of its numbers and addresses.
import type { ContactFields } from '#ui/contacts/contacts.wire.ts'
import { t, type MessageKey } from '#ui/foundation/internationalisation.ts'
import type { IconName } from '#ui/kit/icons/icons.ts'

interface Kind {
  text: MessageKey
  icon: IconName
}

const other: Kind = { text: 'common.other', icon: 'circle-ellipsis' }

const phoneTypes = new Map<string, Kind>([
  ['mobile', { text: 'external-contacts.mobile', icon: 'smartphone' }],
  ['home', { text: 'external-contacts.home', icon: 'house' }],
  ['work', { text: 'external-contacts.work', icon: 'briefcase' }],
  ['fax', { text: 'external-contacts.fax', icon: 'printer' }],
  ['other', other],
])

const emailTypes = new Map<string, Kind>([
  ['private', { text: 'external-contacts.private', icon: 'house' }],
  ['business', { text: 'external-contacts.business', icon: 'briefcase' }],
])

export const getPhoneTypeLabel = (type = ''): string => t((phoneTypes.get(type) ?? other).text)
export const getEmailTypeLabel = (type = ''): string => t((emailTypes.get(type) ?? other).text)

export const getContactTypeLabel = (type?: string): string =>
  t(type === 'customer' ? 'external-contacts.customer' : 'external-contacts.lead')

const scopes = new Map<string, MessageKey>([
  ['global', 'external-contacts.global'],
  ['private', 'external-contacts.private'],
  ['department', 'contacts.department'],
  ['unknown', 'presence.unknown'],
])

/** Who sees a contact; empty for a scope that isn't known. */
export function getScopeLabel(scope = ''): string {
  const text = scopes.get(scope)
  return text ? t(text, 1) : ''
}

/** The fields that have one value. */
export const FIELD_LABELS = {
  first_name: 'external-contacts.first-name',
  last_name: 'external-contacts.last-name',
  type: 'external-contacts.contact-type',
  scope: 'external-contacts.contact-visibility',
  company: 'external-contacts.company',
  notes: 'voice.notes',
  fb_user_id: 'external-contacts.facebook-user-id',
} as const satisfies Partial<Record<keyof ContactFields, MessageKey>>
export type SingleField = keyof typeof FIELD_LABELS

export function getFieldText(contact: ContactFields, field: SingleField): string {
  if (field === 'type') return getContactTypeLabel(contact.type)
  return field === 'scope' ? getScopeLabel(contact.scope) : contact[field]
}

/** The icon for a kind of number; undefined for a kind that isn't known. */
export const getIconClass = (label?: string): IconName | undefined =>
  label ? phoneTypes.get(label.toLowerCase())?.icon : other.icon

export const getEmailIconClass = (label = ''): IconName => (emailTypes.get(label.toLowerCase()) ?? other).icon

const MAX_STRING_LENGTH = 25

export const truncateDropdownValue = (text: string, maxLength = MAX_STRING_LENGTH): string =>
  text.length > maxLength ? `${text.slice(0, maxLength - 3)}...` : text

/** The tooltip with the whole text, where `truncateDropdownValue` cuts it. */
export const getDropdownTooltipTitle = (name: string): string | undefined =>
  name.length > MAX_STRING_LENGTH ? name : undefined
