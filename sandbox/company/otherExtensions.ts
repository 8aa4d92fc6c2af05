// Extensions as which nobody signs in: the odd ones of every directory, and a crowd for trying a large company.
import { departments, type PersonRecord } from './people.ts'

export const otherExtensions: PersonRecord[] = [
  {
    extension: '107',
    name: 'Mateus Carvalho',
    mailbox: 'mateus',
    title: 'Field Consultant',
    department: 'Sales',
    furtherDepartments: ['Engineering', 'Customer Care'],
    location: 'Porto',
    presence: { devices: ['desktop'] },
    numbers: [{ '00447700900123': 'Mobile' }, { '0033199001250': 'Paris office' }, { '0701740655': 'Van' }],
    smsNumbers: [
      { number: '+12025550107', label: 'Field service' },
      { number: '+12025550108', label: '' },
    ],
    hasPhoneDnd: true,
    hasPortrait: true,
  },
  {
    extension: '108',
    name: 'Viktor Szabó',
    mailbox: 'viktor',
    title: 'Account Manager, on leave',
    department: 'Sales',
    location: 'Győr',
    listing: 'suspended',
  },
  {
    extension: '208',
    name: 'Wilhelmina Achterberg',
    mailbox: 'wilhelmina',
    title: 'Auditor',
    department: 'Engineering',
    location: 'Leiden',
    listing: 'hidden',
  },
  {
    extension: '390',
    name: 'Workshop Door',
    mailbox: '',
    title: '',
    department: 'Engineering',
    location: 'Larkfield',
    listing: 'without user',
  },
]

const firstNames =
  'Ada Björn Chiara Dario Émile Freya Goran Hana Ivo Jun Kofi Leila Milo Nia Oskar Paz Rui'.split(' ')
const syllables = 'al ber cor dal en fors gar hol is jen kal lund mar nor ost pel ros'.split(' ')

/** The same people in every run, on extensions from 10000 up. */
export function crowd(size: number): PersonRecord[] {
  const pick = (list: string[], at: number) => list[Math.floor(at) % list.length] ?? ''
  return Array.from({ length: size }, (_, at) => {
    const last = `${pick(syllables, at / 17)}${pick(syllables, at / 17 ** 2)}son`
    return {
      extension: String(10_000 + at),
      name: `${pick(firstNames, at * 7)} ${last.replace(/^./, (letter) => letter.toUpperCase())}`,
      mailbox: `colleague${at}`,
      title: 'Station Keeper',
      department: pick(departments, at),
      location: 'In the field',
      presence: at % 4 ? { devices: ['desktop'] } : { devices: [], minutesAgo: 1 + ((at * 37) % 9000) },
    }
  })
}
