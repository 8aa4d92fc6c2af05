// A contact's numbers, addresses and departments as cells and panels list them, each with what a click on it does.
import type { ExternalContact } from '#ui/contacts/contacts.wire.ts'
import { ExternalContactColumnID as Column } from '#ui/contacts/page/ids.ts'
import { fullNameOf } from '#ui/contacts/records/externalContact.ts'
import { getDropdownTooltipTitle, getEmailIconClass, getIconClass } from '#ui/contacts/records/labels.ts'
import { lineOrEmpty, nameOrEmpty } from '#ui/foundation/checks.ts'
import { t, type MessageKey } from '#ui/foundation/internationalisation.ts'
import { openEmailClient } from '#ui/foundation/system/openEmailClient.ts'
import type { IconName } from '#ui/kit/icons/icons.ts'
import { organizeMeeting } from '#ui/meetings/engine/organizeMeeting.ts'
import { readableNumber } from '#ui/state/directory/phoneNumber.ts'
import { engine } from '#ui/state/engines/engines.ts'
import { emitter } from '#ui/state/session/proxyEvents.ts'
import { store } from '#ui/state/store.ts'

interface ListedValue {
  value: string
  /** The text that a panel shows. */
  text: string
  icon?: IconName | undefined
  tooltip?: string | undefined
  /** What a click does; undefined where the value is only shown. */
  action?: { icon: IconName; run: () => unknown } | undefined
}

export const listNames = {
  [Column.PHONE]: 'external-contacts.contact-phones',
  [Column.EMAIL]: 'external-contacts.contact-emails',
  [Column.CONTACT_TYPE]: 'external-contacts.contact-departments',
  [Column.SMS_NUMBER]: 'external-contacts.contact-sms-numbers',
} as const satisfies Record<string, MessageKey>

export interface ValueList {
  type: keyof typeof listNames
  values: ListedValue[]
}

interface LabelledNumber {
  number: string
  label?: string
}

const listOf = (type: ValueList['type'], values: ListedValue[]): ValueList => ({
  type,
  values: values
    .filter(({ value }) => value)
    .map((listed) => ({
      ...listed,
      value: nameOrEmpty(listed.value),
      text: lineOrEmpty(listed.text),
      tooltip: lineOrEmpty(listed.tooltip),
    })),
})

function showNumber({ number, label }: LabelledNumber) {
  const value = readableNumber(number)
  return {
    value,
    text: label ? `${value} (${label})` : value,
    icon: label ? getIconClass(label) : undefined,
  }
}

export const phoneList = (phones: readonly LabelledNumber[]): ValueList =>
  listOf(
    Column.PHONE,
    phones.map((phone) => ({
      ...showNumber(phone),
      tooltip: t('call.call-name', { name: readableNumber(phone.number) }),
      action: { icon: 'phone', run: () => emitter.emit('make-call', phone.number) },
    })),
  )

interface LabelledAddress {
  email: string
  label?: string
}

const showAddress = ({ email, label }: LabelledAddress) => ({
  value: email,
  text: email,
  icon: label ? getEmailIconClass(label) : undefined,
})

export const emailList = (emails: readonly LabelledAddress[]): ValueList =>
  listOf(
    Column.EMAIL,
    emails.map((address) => ({
      ...showAddress(address),
      tooltip: `${t('contacts.send-email-to')} ${address.email}`,
      action: { icon: 'mail', run: () => openEmailClient(address.email) },
    })),
  )

const meetingList = (contact: ExternalContact): ValueList =>
  listOf(
    Column.EMAIL,
    contact.emails.map((address) => ({
      ...showAddress(address),
      action: {
        icon: 'video',
        run: () => organizeMeeting({ name: fullNameOf(contact), emails: [address] }),
      },
    })),
  )

export function smsList(numbers: readonly LabelledNumber[]): ValueList {
  const isSmsActionEnabled = store.getters['sms/isSMSEnabled'] && !store.getters['sms/isSMSReadOnly']
  const sending = ({ number, label }: LabelledNumber): Partial<ListedValue> => ({
    tooltip: `${t('sms.send-sms-to')} ${label || readableNumber(number)}`,
    action: { icon: 'message-square', run: () => engine('sms').sendSMSToNumber(number) },
  })
  return listOf(
    Column.SMS_NUMBER,
    numbers.map((one) => ({ ...showNumber(one), ...(isSmsActionEnabled && sending(one)) })),
  )
}

export const departmentList = (names: readonly string[]): ValueList =>
  listOf(
    Column.CONTACT_TYPE,
    names.map((name) => ({ value: name, text: `• ${name}`, tooltip: getDropdownTooltipTitle(name) })),
  )

export interface WayToReach {
  text: string
  icon: IconName
  choices: ValueList
}

export function waysToReach(contact: ExternalContact): WayToReach[] {
  const { phones, emails } = contact
  const ways: WayToReach[] = [
    { text: t('call.call'), icon: 'phone', choices: phoneList(phones) },
    { text: t('sms.send-sms'), icon: 'message-square', choices: smsList(phones) },
    { text: t('notifications.start-meeting'), icon: 'video', choices: meetingList(contact) },
    { text: t('contacts.send-email'), icon: 'mail', choices: emailList(emails) },
  ]
  return phones.length > 0 ? ways : ways.slice(1)
}
