// What a CRM does with its records: finds, shows and changes them.
import { z } from 'zod'
import type { DataModel, LabeledValue, ObjectData, ObjectReference, SearchResult } from '#ui/crm/crm.wire.ts'
import { plainNumber } from '#sandbox/contacts/book.ts'
import { Refusal } from '#sandbox/server/refusal.ts'
import type { Crm, CrmRecord } from './demoCrms.ts'

function modelOf(crm: Crm, type: string): DataModel {
  const model = crm.models.find(({ id }) => id === type)
  if (!model) throw new Refusal(404, 'No such type of record.')
  return model
}

export function findRecord(crm: Crm, { id, type }: ObjectReference): CrmRecord {
  const record = crm.records.find((one) => one.id === id && one.type === type)
  if (!record) throw new Refusal(404, 'No such record.')
  return record
}

export function hitOf(crm: Crm, { id, type, data, modified }: CrmRecord): SearchResult {
  const texts = (...meanings: string[]) =>
    modelOf(crm, type)
      .fields.filter(({ logic_type }) => meanings.includes(logic_type))
      .flatMap((field) => [data[field.id] ?? []].flat() as (string | LabeledValue)[])
      .map((entry) => (typeof entry === 'string' ? entry : entry.value))
      .filter(Boolean)
  const title = texts('first_name', 'last_name', 'title').join(' ')
  return {
    id,
    type,
    title,
    emails: texts('email'),
    phones: texts('phone'),
    last_modified_timestamp: modified,
    unlinked: false,
  }
}

/** Finds records. A phone number has to be whole; names and addresses are found by any part. */
export function search(crm: Crm, query: string, by = '', types: string[] = []): SearchResult[] {
  const holds = (text: string) => text.toLowerCase().includes(query.toLowerCase())
  const isFound = ({ title, emails, phones }: SearchResult) => {
    if (by === 'phones') return phones.some((phone) => plainNumber(phone) === plainNumber(query))
    if (by === 'emails') return emails.some(holds)
    return by === 'names' ? holds(title) : [title, ...emails, ...phones].some(holds)
  }
  return crm.records
    .filter(({ type }) => types.length === 0 || types.includes(type))
    .map((record) => hitOf(crm, record))
    .filter(isFound)
}

const labeled = z.array(z.strictObject({ label: z.string(), value: z.string() }))
/** What a value must be, by the type of its field. A type that isn't here takes any. */
const valueForms: Record<string, z.ZodType> = {
  string: z.union([z.string(), z.array(z.union([z.string(), z.number()])).min(1)]),
  integer: z.int().nullable(),
  float: z.number().nullable(),
  bool: z.boolean().nullable(),
  timestamp: z.int().nullable(),
  to_one: z.string(),
  to_many: z.array(z.string()),
  list: labeled,
  array_labeled_list: labeled,
}

/**
 * Changes a record. Fields that aren't named stay as they are. A reference comes as an id, and is kept with its title.
 */
export function write(
  crm: Crm,
  record: CrmRecord,
  values: ObjectData,
  right: 'create' | 'edit',
): ObjectReference {
  const open = modelOf(crm, record.type).fields.filter(({ visibility }) => visibility[right])
  if (open.length === 0) throw new Refusal(403, 'Records of this type are read-only.')
  const data = { ...record.data }
  for (const { id, type, visibility } of open) {
    const value = values[id]
    if (value !== undefined && valueForms[type]?.safeParse(value).success === false)
      throw new Refusal(400, `"${id}" has not the form of its type.`)
    if (type === 'to_one' && typeof value === 'string')
      data[id] = value ? { id: value, name: findRecord(crm, { id: value, type: 'account' }).data.name } : null
    else if (value !== undefined) data[id] = value
    if (visibility.required && !data[id]) throw new Refusal(400, `"${id}" is required.`)
  }
  Object.assign(record, { data, modified: Math.floor(Date.now() / 1000) })
  return { id: record.id, type: record.type }
}
