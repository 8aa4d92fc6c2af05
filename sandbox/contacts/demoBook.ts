// The customers and leads with whom the book begins. Tests rely on the named ones: add at their end, change none.
import { customers } from '#sandbox/company/outsiders.ts'
import type { Entry } from './book.ts'

/**
 * Makes the book's first contacts from short sketches: the named ones, then 45 that are put
 * together from lists by their position. Each sketch is laid over a set of defaults, so it states
 * only what differs. Ids come from the position in the joined list, which makes the order of the
 * named ones part of what they are. The department ids here have to agree with the positions in
 * the company's list, from which the book derives its own.
 */
const [SALES, ENGINEERING, CARE] = ['1', '2', '3']
/**
 * In seconds, as are the timestamps of the entries.
 */
const DAY = 24 * 60 * 60

/**
 * Only the names and the company are required; the defaults supply the rest.
 */
type Sketch = Pick<Entry, 'first_name' | 'last_name' | 'company'> & Partial<Entry>

const who = (first_name: string, last_name: string, company: string, more?: Partial<Entry>): Sketch => ({
  first_name,
  last_name,
  company,
  ...more,
})
/**
 * The position decides the label: work, mobile, home, and other from the fourth number on.
 */
const phones = (...numbers: string[]): Entry['phones'] =>
  numbers.map((number, at) => ({ number, label: (['work', 'mobile', 'home'] as const)[at] ?? 'other' }))
/**
 * The first address is the business one, all further ones are private.
 */
const emails = (...addresses: string[]): Entry['emails'] =>
  addresses.map((email, at) => ({ email, label: at ? 'private' : 'business' }))
/**
 * Sets the scope together with the ids, since the ids count only in the department scope.
 */
const of = (...department_ids: string[]): Partial<Entry> => ({ scope: 'department', department_ids })

/** The contacts on which tests rely. The first three are the callers of `outsiders.ts`, under their ids. */
const named: Sketch[] = [
  who('Helga', 'Brandt', 'Nordhavn Port Authority', {
    phones: phones(customers.helga.number, '0046 70 174 06 13'),
    emails: emails('helga.brandt@nordhavn.example'),
    fb_user_id: '7100000612',
    notes: 'Runs the twelve stations on the outer piers. Prefers a call before noon.',
  }),
  who('Oliver', 'Whitcombe', 'Thames Barrier Services', {
    phones: phones(customers.oliver.number),
    emails: emails('o.whitcombe@barrier.example', 'oliver@whitcombe.example'),
  }),
  who('Camille', 'Rousseau', 'Vignobles Rousseau', {
    phones: phones(customers.camille.number),
    type: 'lead',
  }),
  who('Jonas', 'Petersen', 'Skagen Wind', {
    phones: phones('0046701740620'),
    emails: emails('jonas@skagenwind.example'),
  }),
  who('Jonas', 'Petersen', 'Skagen Wind A/S', {
    phones: phones('0046701740620', '0046701740621'),
    type: 'lead',
  }),
  who('J.', 'Petersen', '', {
    emails: emails('jp@skagenwind.example'),
    notes: 'Met at the fair in Hamburg.',
  }),
  who('Aaliyah', 'Mensah', 'Volta Irrigation', {
    phones: phones('00442079460410', '0044 7700 900411', '020 7946 0412'),
    emails: emails('aaliyah@volta.example'),
  }),
  who('Anders', 'Vik', 'Fjord Ferries', { emails: emails('anders@fjordferries.example'), type: 'lead' }),
  who(
    'Maximiliane Theodora',
    'von Hohenberg-Falkenstein zu Lichtenau',
    'Alpine Avalanche Warning and Mountain Rescue Association',
    {
      phones: phones('0033199001240'),
    },
  ),
  who('太郎', '佐藤', '瀬戸内海洋観測', { phones: phones('0012025550161') }),
  who('Ольга', 'Соколова', 'Северный ветер', { phones: phones('0012025550162'), type: 'lead' }),
  who('ليلى', 'الخطيب', 'مرصد العقبة', { phones: phones('0012025550163') }),
  who('Billing', 'Desk', 'Larkfield Leasing', {
    phones: phones('0012025550164'),
    isReadOnly: true,
    source: 'accounts',
  }),
  who('Bettina', 'Kraus', 'Kraus Dental', { phones: phones('0046701740630'), scope: 'private' }),
  who('Carlos', 'Ibarra', 'Ibarra Olives', { phones: phones('0033199001241'), ...of(SALES) }),
  who('Dmitri', 'Aalto', 'Aalto Circuits', { phones: phones('0046701740631'), ...of(ENGINEERING) }),
  who('Esther', 'Mwangi', 'Rift Valley Growers', { phones: phones('00442079460413'), ...of(SALES, CARE) }),
]

/**
 * With 11 first and 7 last names, which share no factor, a pair would repeat only after 77
 * contacts. So the 45 have different names, and different addresses made from them.
 */
const firstNames = [
  'Alma',
  'Bruno',
  'Chloe',
  'Diego',
  'Elif',
  'Farid',
  'Greta',
  'Hugo',
  'Imani',
  'Kenji',
  'Lucia',
]
const lastNames = ['Abbott', 'Castellano', 'Duarte', 'Eriksen', 'Novak', 'Quinlan', 'Yilmaz']
const companies = ['Highland Airfields', 'Delta Rice Board', 'Baltic Pilots', 'Summit Lifts', 'Coastal Watch']
/**
 * The empty places leave the default scope, so half of each round of eight is global.
 */
const places = [{}, {}, of(SALES), {}, of(CARE), { scope: 'private' as const }, of(ENGINEERING), {}]

/**
 * At 16, for example, this gives Farid Duarte of Delta Rice Board, a global customer with the
 * number 00442079460516.
 */
function another(_: unknown, at: number): Sketch {
  const pick = (list: string[]) => list[at % list.length] ?? ''
  return who(pick(firstNames), pick(lastNames), pick(companies), {
    type: at % 3 ? 'customer' : 'lead',
    phones: phones(`00442079460${500 + at}`),
    emails: emails(`${pick(firstNames)}.${pick(lastNames)}@mail.example`.toLowerCase()),
    ...places[at % places.length],
  })
}

export function demoBook(): Entry[] {
  const now = Math.floor(Date.now() / 1000)
  // The 17 named contacts get the ids 1 to 17 and the others 18 to 62. The last change lies one
  // day back for the first and three days more for each one after it, up to 184. No sketch names
  // an owner, so the private ones are seen by extension 101 alone.
  return [...named, ...Array.from({ length: 45 }, another)].map((sketch, at) => ({
    id: String(at + 1),
    type: 'customer',
    scope: 'global',
    department_ids: [],
    phones: [],
    emails: [],
    notes: '',
    fb_user_id: '',
    owner: '101',
    contact_owner_name: 'Nora Lindqvist',
    updated_by: at % 2 ? 'Tomasz Wiśniewski' : 'Nora Lindqvist',
    updated_date_time: now - (1 + 3 * at) * DAY,
    ...sketch,
  }))
}
