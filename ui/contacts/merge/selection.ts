// Holds which contact's values a merged contact keeps, and makes the merged contact from that.
import {
  ContactType,
  PersonType,
  type ExternalContact,
  type MergeRequest,
} from '#ui/contacts/contacts.wire.ts'
import { entryKey, mergeLists } from '#ui/contacts/form/contactForm.ts'

export const SINGLE_FIELDS = ['first_name', 'last_name', 'type', 'company', 'notes', 'fb_user_id'] as const
type SingleField = (typeof SINGLE_FIELDS)[number]

export interface Choice<Entry> {
  contactId: string
  value: Entry
}

/** What the user has chosen. For a field with a single value it names the contact whose value is kept. */
export interface MatrixSelection extends Record<SingleField, string | null> {
  phones: Choice<ExternalContact['phones'][number]>[]
  emails: Choice<ExternalContact['emails'][number]>[]
  department_ids: string[]
}

export const NOTHING_CHOSEN: MatrixSelection = {
  first_name: null,
  last_name: null,
  type: null,
  company: null,
  notes: null,
  fb_user_id: null,
  phones: [],
  emails: [],
  department_ids: [],
}

export const isOfDepartments = ({ scope }: Pick<ExternalContact, 'scope'>): boolean =>
  scope === ContactType.DEPARTMENT

/** Drops the choices of contacts that no longer show. Fields that are empty then take the values of the first contact. */
export function inStepWith(
  contacts: readonly ExternalContact[],
  selection: MatrixSelection,
): MatrixSelection {
  const [primary] = contacts
  if (!primary) return selection
  const isShown = (id: string | null) => contacts.some((contact) => contact.id === id)
  const orElse = <Item>(chosen: Item[], defaults: Item[]) => (chosen.length > 0 ? chosen : defaults)
  const entries = <Entry>(chosen: Choice<Entry>[], own: Entry[]) =>
    orElse(
      chosen.filter(({ contactId }) => isShown(contactId)),
      own.map((value) => ({ contactId: primary.id, value })),
    )
  const listed = contacts.some(isOfDepartments)
    ? contacts.flatMap(({ department_ids }) => department_ids)
    : []

  const next = {
    ...selection,
    phones: entries(selection.phones, primary.phones),
    emails: entries(selection.emails, primary.emails),
    department_ids: orElse(
      selection.department_ids.filter((id) => listed.includes(id)),
      isOfDepartments(primary) ? primary.department_ids : [],
    ),
  }
  for (const field of SINGLE_FIELDS)
    if (!isShown(next[field])) next[field] = field === 'type' || primary[field] ? primary.id : null
  return next
}

/**
 * Applies the choice to the contacts as they are by now. What colleagues have added meanwhile is kept, since nobody has
 * decided against it.
 * @param shown the contacts as the user has them on the screen
 */
export function carriedOver(
  selection: MatrixSelection,
  shown: readonly ExternalContact[],
  now: readonly ExternalContact[],
): MatrixSelection {
  function entries<Entry extends Parameters<typeof entryKey>[0]>(
    chosen: Choice<Entry>[],
    of: (contact: ExternalContact) => Entry[],
  ): Choice<Entry>[] {
    const choices = (contact: ExternalContact) =>
      of(contact).map((value) => ({ contactId: contact.id, value }))
    const keyOf = ({ contactId, value }: Choice<Entry>) => `${contactId} ${entryKey(value)}`
    return mergeLists(chosen, shown.flatMap(choices), now.flatMap(choices), keyOf)
  }
  const departmentsOf = ([primary]: readonly ExternalContact[]) => primary?.department_ids ?? []
  const next = {
    ...selection,
    phones: entries(selection.phones, ({ phones }) => phones),
    emails: entries(selection.emails, ({ emails }) => emails),
    department_ids: mergeLists(selection.department_ids, departmentsOf(shown), departmentsOf(now), String),
  }
  for (const field of SINGLE_FIELDS)
    if (!shown.some((contact) => contact[field]))
      next[field] = now.find((contact) => contact[field])?.id ?? null
  return next
}

/** The chosen values, each once: if two contacts share one, the form couldn't save a contact that has it twice. */
function distinct<Entry extends Parameters<typeof entryKey>[0]>(choices: Choice<Entry>[]): Entry[] {
  const byKey = Map.groupBy(choices, ({ value }) => entryKey(value))
  return [...byKey.values()].flatMap(([first]) => first?.value ?? [])
}

export function mergedContact(
  primary: ExternalContact,
  others: readonly ExternalContact[],
  selection: MatrixSelection,
): MergeRequest['contact'] {
  const chosen = (field: Exclude<SingleField, 'type'>) =>
    others.find(({ id }) => id === selection[field])?.[field] || primary[field]
  return {
    id: primary.id,
    scope: primary.scope,
    first_name: chosen('first_name'),
    last_name: chosen('last_name'),
    company: chosen('company'),
    type: [primary, ...others].find(({ id }) => id === selection.type)?.type || PersonType.CUSTOMER,
    notes: chosen('notes'),
    fb_user_id: chosen('fb_user_id'),
    phones: distinct(selection.phones),
    emails: distinct(selection.emails),
    department_ids: selection.department_ids,
  }
}
