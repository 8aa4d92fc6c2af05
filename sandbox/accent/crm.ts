// The second way of speaking of the service for CRMs, and the exact form of its addresses. Ids and switches are left as
// each CRM has them.
import { z } from 'zod'
import { CRM_PATH, CrmResource } from '#ui/crm/crm.wire.ts'
import { OmniChannel } from '#ui/session/omniChannel.wire.ts'
import {
  all,
  asDigit,
  asNumber,
  asText,
  emptyAsNull,
  inside,
  isFields,
  oneAsRecord,
  recordsOf,
  without,
  withoutEmpty,
  type Fields,
} from './fields.ts'
import { id, text } from './requests.ts'

const switches = (...names: string[]) => all(asDigit(...names), asText(...names))
const list = (name: string, ...changes: ((fields: Fields) => void)[]) =>
  all(inside(name, ...changes), oneAsRecord(name), emptyAsNull(name))

const hit = all(
  asNumber('id'),
  asText('last_modified_timestamp'),
  switches('unlinked'),
  oneAsRecord('phones'),
  emptyAsNull('emails'),
)
const field = all(
  inside('visibility', switches('view', 'create', 'edit', 'required')),
  inside('list', switches('multiselect'), inside('items', asNumber('id'))),
  withoutEmpty('logic_type'),
)

/** A record has its lists of one as single records, and each number, switch and text in the other of its two forms. */
function record(values: Fields): void {
  all(asNumber('id'), without('record_url'))(values)
  for (const [name, value] of Object.entries(values)) {
    if (Array.isArray(value) && value.every(isFields)) oneAsRecord(name)(values)
    else if (name !== 'id') switches(name)(values)
  }
}

/** Several records aren't marked as unlinked: only one can be linked. Where there is none, the answer is empty. */
function found(answer: Fields): void {
  if (recordsOf(answer.objects).length > 1) inside('objects', without('unlinked'))(answer)
  list('objects', hit)(answer)
  if (!answer.objects) for (const name of Object.keys(answer)) Reflect.deleteProperty(answer, name)
}

/** By resource, what gives an answer its second form. The answer stands in the field `answer`. */
const forms: Record<string, (holder: Fields) => void> = {
  [CrmResource.INTEGRATIONS]: list('answer'),
  [CrmResource.DESCRIBE]: list('answer', list('fields', field)),
  [CrmResource.LINK]: inside('answer', found),
  [CrmResource.SEARCH]: list('answer', hit),
  [CrmResource.ASSOCIATIONS]: list('answer', asNumber('id')),
  [CrmResource.OBJECTS]: inside('answer', record),
}

/** The resource that a path names: "describe" in "/api/org/default/crm/tidewater/describe". */
const resourceOf = (path: string): string | undefined => {
  const [first, second] = path.split(`${CRM_PATH}/`)[1]?.split('/') ?? []
  return second ?? first
}

export const isOfCrms = (path: string): boolean =>
  path.startsWith('/api/org/') && path.includes(`${CRM_PATH}/`)

export function asCrmsSay(json: string, path: string): string {
  const holder: Fields = { answer: JSON.parse(json) }
  if (!isFields(holder.answer) || holder.answer.error === undefined) forms[resourceOf(path) ?? '']?.(holder)
  return JSON.stringify(holder.answer)
}

const conversation = { conversation_id: id, channel: z.enum(OmniChannel) }
const queries: Record<string, z.ZodRawShape> = {
  [`POST ${CrmResource.LOGIN}`]: { client_type: z.enum(['desktop', 'browser']).optional() },
  [`GET ${CrmResource.LINK}`]: { customer_id: id, ...conversation },
  [`DELETE ${CrmResource.LINK}`]: conversation,
  [`GET ${CrmResource.SEARCH}`]: {
    object: id.optional(),
    search_by: z.enum(['', 'names', 'emails', 'phones']),
    q: text,
  },
  [`GET ${CrmResource.ASSOCIATIONS}`]: { object: id, field: id, q: text.min(2) },
  [`GET ${CrmResource.OBJECTS}`]: { id },
  [`PUT ${CrmResource.OBJECTS}`]: { id },
}

/** What is wrong with the address of a request. */
export function objectionToCrmRequest(method: string, { pathname, searchParams }: URL): string | undefined {
  const form = z.strictObject(queries[`${method} ${resourceOf(pathname)}`] ?? {})
  const { error } = form.safeParse(Object.fromEntries(searchParams))
  return error && z.prettifyError(error).replaceAll('\n', ' ')
}
