// Reads the answers of the service for CRMs. They are what some CRM has said: ids may be numbers, and members may be
// missing.
import type {
  DataModel,
  GetLinkResponse,
  Integration,
  ObjectData,
  ObjectField,
  ObjectReference,
  PicklistItem,
  SearchAssociationResponse,
  SearchResult,
} from '#ui/crm/crm.wire.ts'
import { membersOf, textOf } from '#ui/crm/records/looseValues.ts'
import { isRecord } from '#ui/foundation/checks.ts'
import { hasForm, type Form } from '#ui/foundation/forms.ts'

type Entry<Fields = unknown> = Record<string, unknown> & { id: string } & Fields

/**
 * Reads a list, and leaves out entries without an id, which are of no use. What is neither a list nor one of its
 * entries is a failure, not an empty list.
 */
function entriesOf<Fields>(answer: unknown, form: Form = {}): Entry<Fields>[] {
  const holder: { list?: unknown } = { list: answer }
  const isList = answer !== undefined && hasForm(holder, { lists: { list: { texts: ['id'], ...form } } })
  const entries = isList ? (holder.list as Entry<Fields>[]) : []
  if (!isList || (isRecord(answer) && entries.length === 0)) throw new TypeError('The answer is no list')
  return entries.filter(({ id }) => id)
}

export function readObjectData(answer: unknown): ObjectData {
  if (!isRecord(answer)) throw new TypeError('The answer is no record')
  return answer
}

export function readReference(answer: unknown, askedFor: Partial<ObjectReference>): ObjectReference {
  const { id = askedFor.id, type = askedFor.type } = membersOf(answer)
  return { id: textOf(id), type: textOf(type) }
}

export const readIntegrations = (answer: unknown): Integration[] =>
  entriesOf(answer).map(({ id, name, auth_method }) => ({
    id,
    name: textOf(name) || id,
    auth_method: textOf(auth_method),
  }))

export const readAssociations = (answer: unknown): SearchAssociationResponse[] =>
  entriesOf(answer).map(({ id, title }) => ({ id, title: textOf(title) }))

const hitForm: Form = { textLists: ['emails', 'phones'], flags: ['unlinked'] }

export const readHits = (answer: unknown): SearchResult[] =>
  entriesOf<Pick<SearchResult, 'emails' | 'phones'>>(answer, hitForm).map((hit) => ({
    id: hit.id,
    type: textOf(hit.type),
    title: textOf(hit.title),
    emails: hit.emails.filter(Boolean),
    phones: hit.phones.filter(Boolean),
    last_modified_timestamp: Number(hit.last_modified_timestamp) || 0,
    unlinked: Boolean(hit.unlinked),
  }))

export function readLink(answer: unknown): GetLinkResponse {
  const { conversation_id, provider_id, customer_id, objects = null } = readObjectData(answer)
  return {
    conversation_id: textOf(conversation_id),
    provider_id: textOf(provider_id),
    customer_id: textOf(customer_id),
    objects: readHits(objects),
  }
}

const fieldForm: Form = {
  records: { visibility: { flags: ['view', 'create', 'edit', 'required'] } },
  maybeRecords: {
    relation: [],
    list: { flags: ['multiselect'], lists: { items: [] }, maybeRecords: { default: [] } },
  },
}

interface LooseField {
  visibility: Record<string, unknown>
  relation?: { fields?: unknown }
  list?: { items: unknown[]; multiselect?: unknown; default?: unknown }
}

function readItem(item: unknown): PicklistItem {
  const { id, value } = membersOf(item)
  return { id: textOf(id), value: textOf(value) }
}

function readField({ id, visibility, relation, list, ...field }: Entry<LooseField>): ObjectField {
  const { view, create, edit, required } = visibility
  return {
    id,
    label: textOf(field.label) || id,
    type: textOf(field.type),
    logic_type: textOf(field.logic_type),
    edit_type: textOf(field.edit_type),
    visibility: { view: !!view, create: !!create, edit: !!edit, required: !!required },
    ...(relation && { relation: { fields: readItem(relation.fields) } }),
    ...(list && {
      list: {
        items: list.items.map(readItem),
        multiselect: !!list.multiselect,
        ...(isRecord(list.default) && { default: readItem(list.default) }),
      },
    }),
  }
}

export const readDataModels = (answer: unknown): DataModel[] =>
  entriesOf<{ fields: Entry<LooseField>[] }>(answer, {
    lists: { fields: { texts: ['id'], ...fieldForm } },
  }).map(({ id, label, fields }) => ({
    id,
    label: textOf(label) || id,
    fields: fields.filter((field) => field.id).map(readField),
  }))
