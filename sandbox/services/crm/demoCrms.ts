// The demo's two CRMs and what they hold. Everybody starts signed in to the first.
import type { DataModel, Integration, ObjectData, ObjectReference } from '#ui/crm/crm.wire.ts'
import { customers, CUSTOMERS_CRM, international } from '#sandbox/company/outsiders.ts'
import { demoModels } from './models.ts'

export interface CrmRecord extends ObjectReference {
  modified: number
  data: ObjectData
}

export interface Crm extends Integration {
  /** The colour of the CRM's logo. */
  colour: string
  models: DataModel[]
  records: CrmRecord[]
  /** The extensions of those who are signed in to the CRM. */
  users: Set<string>
  /** The records that are linked to conversations, by channel and conversation. */
  links: Map<string, ObjectReference>
}

/** The number of a family's office: three records of the first CRM have it. */
export const SHARED_NUMBER = '+12025550147'

const EPOCH = 1_767_277_859
const ACCOUNTS = ['Coastal Wind Park', 'Bell Marine Survey', 'Lakeshore Airfield', 'Okafor Orchards']
const OTHERS = (
  'Ingrid Solheim,Pavel Novak,Amara Diallo,Lucas Ferreira,Mei Tanaka,Owen Pritchard,Sofia Marchetti,Yusuf Demir,' +
  'Clara Jensen,Rafael Ortega,Hana Kowalska,Declan Moore,Leila Haddad,Anton Weiss,Noor Rahman,Elsa Virtanen'
).split(',')

const work = (value: string) => ({ label: 'work', value })

function person(type: string, id: string, name: string, number: string, more: ObjectData = {}): CrmRecord {
  const [first_name = '', last_name = ''] = name.split(' ')
  const email = `${first_name}.${last_name}@customers.test`.toLowerCase()
  const own =
    type === 'lead'
      ? { email, stage: 'contacted', budget: 12_500.5, partners: ['1', '3'] }
      : {
          emails: [work(email)],
          account: null,
          interests: '',
          stations: null,
          follow_up: null,
          newsletter: false,
          notes: '',
        }
  return {
    type,
    id,
    modified: EPOCH + Number(id),
    data: { first_name, last_name, phones: [work(number)], ...own, ...more },
  }
}

export function demoCrms(extensions: string[]): Crm[] {
  const { marcus, dana, helga } = customers
  const accounts = ACCOUNTS.map((name, at): CrmRecord => ({
    type: 'account',
    id: String(at + 1),
    modified: EPOCH,
    data: { name, phones: [work(`+1617555012${at}`)] },
  }))
  const others = OTHERS.map((name, at) =>
    person(at % 3 ? 'contact' : 'lead', String(110 + at), name, `+161755501${40 + at}`),
  )
  return [
    {
      id: CUSTOMERS_CRM,
      name: 'Tidewater',
      auth_method: 'oauth2',
      colour: '#0b7a85',
      models: demoModels(),
      users: new Set(extensions),
      links: new Map(),
      records: [
        ...accounts,
        person('contact', marcus.id, marcus.name, international(marcus.number), {
          phones: [work(international(marcus.number)), { label: 'mobile', value: '+16175550199' }],
          account: { id: '2', name: ACCOUNTS[1] },
          interests: ['007', 12],
          stations: 14,
          follow_up: EPOCH + 400 * 86_400,
          newsletter: true,
          notes: 'Prefers a call before ten. The pier mast is due for service in spring.',
        }),
        person('contact', dana.id, dana.name, international(dana.number)),
        person('contact', '7', 'Grace Okafor', SHARED_NUMBER, {
          account: { id: '4', name: ACCOUNTS[3] },
          interests: ['007'],
          follow_up: EPOCH + 380 * 86_400,
        }),
        person('lead', '7', 'Daniel Okafor', SHARED_NUMBER),
        person('contact', '8', 'Ruth Adeyemi', SHARED_NUMBER),
        ...others,
      ],
    },
    {
      id: 'quillbook',
      name: 'Quillbook',
      auth_method: 'basic-auth',
      colour: '#8a4bb8',
      models: demoModels(),
      users: new Set(),
      links: new Map(),
      records: [
        ...structuredClone(accounts.slice(0, 3)),
        person('contact', '501', 'Marcus Bell-Harding', international(marcus.number)),
        person('lead', '502', 'Helga Brandt-Nyberg', international(helga.number)),
      ],
    },
  ]
}
