// The people outside Larkfield who call and are called. All numbers are from ranges that are set aside for fiction.
import type { CallRecord } from '#ui/calls/callHistory.wire.ts'

/** One end of a call, as the other end's display shows it. */
export interface Party {
  number: string
  /** The name on the display; empty where the network tells none. */
  name: string
  /** The id by which the CRMs know a call with somebody outside. It goes with the caller from agent to agent. */
  crmCallId?: string
}

/** Somebody of whom the contact book ("plm") or a CRM has a record. */
export interface Customer extends Party {
  id: string
  source: 'plm' | 'crm'
}

export const customers = {
  helga: { number: '0046701740612', name: 'Helga Brandt', id: '1', source: 'plm' },
  oliver: { number: '00442079460321', name: 'Oliver Whitcombe', id: '2', source: 'plm' },
  camille: { number: '0033199001234', name: 'Camille Rousseau', id: '3', source: 'plm' },
  marcus: { number: '0012025550143', name: 'Marcus Bell', id: '101', source: 'crm' },
  dana: { number: '0013125550178', name: 'Dana Whitfield', id: '102', source: 'crm' },
} satisfies Record<string, Customer>

/** The CRM that has the customers' records. */
export const CUSTOMERS_CRM = 'tidewater'

/** What the PBX adds to an entry of the call history where it knows the number. */
export function contactInfoOf(number: string): Pick<CallRecord, 'contact_info'> {
  const customer = Object.values(customers).find((candidate) => candidate.number === number)
  if (!customer) return {}
  const { id, source, name } = customer
  return {
    contact_info: {
      id,
      source,
      name,
      ...(source === 'crm' && { type: 'contact', provider_id: CUSTOMERS_CRM }),
    },
  }
}

export const stranger: Party = { number: '0014155550132', name: '' }
export const anonymous: Party = { number: '', name: 'Anonymous' }
export const formerColleague: Party = { number: '207', name: 'Henrik Dahl' }

/** Numbers at which a call fails. Every other outside number rings for a moment and answers. */
export const troubledNumbers = {
  busy: '5550486',
  failing: '5550503',
  declining: '5550603',
  unanswered: '5550408',
}

/** "+46…" for "0046…", as most servers write it. */
export const international = (number: string): string => number.replace(/^00/, '+')

/** Outside lines bring a number, and no name with it. */
export function overTheLine({ number }: Party): Party {
  return { number, name: '' }
}
