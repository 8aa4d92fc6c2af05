// Finds out whose a number is when an SMS conversation begins: in the contact book, and in the CRM.
import {
  SMS_CONTACT_PROVIDER_PLM,
  SMS_MULTIPLE_MATCH_OBJECT_ID,
  type SmsContactInfoEntry,
} from '#ui/sms/sms.wire.ts'
import { customers, CUSTOMERS_CRM } from '#sandbox/company/outsiders.ts'
import { Book, plainNumber } from '#sandbox/contacts/book.ts'
import type { Pbx } from '#sandbox/pbx.ts'

const inBook = { source: 'plm', provider_id: SMS_CONTACT_PROVIDER_PLM } as const

export function matchContacts(pbx: Pbx, local: string, remote: string): SmsContactInfoEntry[] {
  const isRemote = ({ number }: { number: string }) => plainNumber(number) === plainNumber(remote)
  const owner = pbx.company.everybody.find(({ smsNumbers }) =>
    smsNumbers?.some(({ number }) => number === local),
  )
  const [contact, another] = owner
    ? new Book(pbx).seenBy(owner).filter(({ phones }) => phones.some(isRemote))
    : []
  if (another)
    return [{ ...inBook, object_type: null, object_id: SMS_MULTIPLE_MATCH_OBJECT_ID, name: '', company: '' }]
  if (contact) {
    const { id, type, first_name, last_name, company } = contact
    return [
      { ...inBook, object_type: type, object_id: id, name: `${first_name} ${last_name}`.trim(), company },
    ]
  }
  return Object.values(customers)
    .filter((customer) => customer.source === 'crm' && isRemote(customer))
    .map(({ id, name }) => ({
      source: 'crm',
      provider_id: CUSTOMERS_CRM,
      object_type: 'contact',
      object_id: id,
      name,
      company: '',
    }))
}
