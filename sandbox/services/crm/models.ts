// The types of record that the demo's CRMs have: together, every kind of field.
import type { DataModel, ObjectField } from '#ui/crm/crm.wire.ts'

const OPEN = { view: true, create: true, edit: true, required: false }
const REQUIRED = { visibility: { ...OPEN, required: true } }
const READ_ONLY = { visibility: { ...OPEN, create: false, edit: false } }

function field(id: string, label: string, type: string, rest: Partial<ObjectField> = {}): ObjectField {
  return { id, label, type, logic_type: 'other', edit_type: 'text', visibility: OPEN, ...rest }
}

function picklist(labels: Record<string, string>, multiselect = false): Partial<ObjectField> {
  const items = Object.entries(labels).map(([id, value]) => ({ id, value }))
  return { edit_type: 'list', list: { items, default: items[0], multiselect } }
}

const names = [
  field('first_name', 'First name', 'string', { logic_type: 'first_name' }),
  field('last_name', 'Last name', 'string', { logic_type: 'last_name', ...REQUIRED }),
]
const phones = field('phones', 'Phone', 'array_labeled_list', {
  logic_type: 'phone',
  ...picklist({ work: 'Work', mobile: 'Mobile', home: 'Home' }),
})
const toAccount = { relation: { fields: { id: 'id', value: 'name' } } }

export const demoModels = (): DataModel[] => [
  {
    id: 'contact',
    label: 'Contact',
    fields: [
      ...names,
      phones,
      field('emails', 'E-mail', 'list', { logic_type: 'email', ...picklist({ work: 'Work', home: 'Home' }) }),
      field('account', 'Account', 'to_one', toAccount),
      field(
        'interests',
        'Interests',
        'string',
        picklist({ '007': 'Masts', 12: 'Sensors', service: 'Service' }, true),
      ),
      field('stations', 'Stations', 'integer'),
      field('follow_up', 'Follow-up', 'timestamp'),
      field('newsletter', 'Newsletter', 'bool'),
      field('notes', 'Notes', 'string', { edit_type: 'textarea' }),
      field('site', 'Site', 'geolocation'),
    ],
  },
  {
    id: 'lead',
    label: 'Lead',
    fields: [
      ...names,
      field('email', 'E-mail', 'string', { logic_type: 'email' }),
      phones,
      field('stage', 'Stage', 'string', picklist({ new: 'New', contacted: 'Contacted', quoted: 'Quoted' })),
      field('budget', 'Budget', 'float'),
      field('partners', 'Partners', 'to_many', toAccount),
    ],
  },
  {
    id: 'account',
    label: 'Account',
    fields: [
      field('name', 'Name', 'string', { logic_type: 'title', ...READ_ONLY }),
      { ...phones, ...READ_ONLY },
    ],
  },
]
