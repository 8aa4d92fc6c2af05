// Reads the service's answers. They are what some CRM has said: ids may be numbers, and members may be missing.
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
import { isRecord, listOrEmpty } from '#ui/foundation/checks.ts'

type Fields = Record<string, unknown>

/** Null is the service's empty list. An entry without an id is of no use. */
function identified(list: unknown): (Fields & { id: string })[] {
  if (list !== null && !Array.isArray(list)) throw new TypeError('The answer is no list')
  return listOrEmpty(list)
    .filter(isRecord)
    .map((entry) => ({ ...entry, id: textOf(entry.id) }))
    .filter(({ id }) => id)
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
  identified(answer).map(({ id, name, auth_method }) => ({
    id,
    name: textOf(name) || id,
    auth_method: textOf(auth_method),
  }))

export const readAssociations = (answer: unknown): SearchAssociationResponse[] =>
  identified(answer).map(({ id, title }) => ({ id, title: textOf(title) }))

export const readHits = (answer: unknown): SearchResult[] =>
  identified(answer).map((hit) => ({
    id: hit.id,
    type: textOf(hit.type),
    title: textOf(hit.title),
    emails: listOrEmpty(hit.emails).map(textOf).filter(Boolean),
    phones: listOrEmpty(hit.phones).map(textOf).filter(Boolean),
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

function readItem(item: unknown): PicklistItem {
  const { id, value } = membersOf(item)
  return { id: textOf(id), value: textOf(value) }
}

function readField({
  id,
  label,
  type,
  logic_type,
  edit_type,
  visibility,
  relation,
  list,
}: Fields & { id: string }): ObjectField {
  const { view, create, edit, required } = membersOf(visibility)
  return {
    id,
    label: textOf(label) || id,
    type: textOf(type),
    logic_type: textOf(logic_type),
    edit_type: textOf(edit_type),
    visibility: { view: !!view, create: !!create, edit: !!edit, required: !!required },
    ...(isRecord(relation) && { relation: { fields: readItem(relation.fields) } }),
    ...(isRecord(list) && {
      list: {
        items: listOrEmpty(list.items).map(readItem),
        multiselect: !!list.multiselect,
        ...(isRecord(list.default) && { default: readItem(list.default) }),
      },
    }),
  }
}

export const readDataModels = (answer: unknown): DataModel[] =>
  identified(answer).map(({ id, label, fields = null }) => ({
    id,
    label: textOf(label) || id,
    fields: identified(fields).map(readField),
  }))
