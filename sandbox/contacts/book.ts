// The company's book of external contacts, and who may do what in it.
import { z } from 'zod'
import {
  ContactType,
  EmailType,
  PersonType,
  PhoneType,
  type ContactFields,
  type ContactsConfigResponse,
  type ExternalContact,
  type ScopeRights,
} from '#ui/contacts/contacts.wire.ts'
import { departmentsOf, type Person } from '#sandbox/company/company.ts'
import type { Pbx } from '#sandbox/pbx.ts'
import { Refusal } from '#sandbox/server/refusal.ts'
import { demoBook } from './demoBook.ts'

/**
 * Holds the contacts in one map and decides for each person what they may see and change. Reading
 * goes through the filter for visible contacts, while adding and changing share one step that
 * checks the right at the new place and the name. Changing and removing don't ask whether the
 * person may touch the contact as it stands, so the caller settles that first, as the lookup for
 * changes does. What leaves the book goes without owner and read-only mark, but with the
 * permissions worked out for the person asking.
 */
export interface Entry extends Omit<ExternalContact, 'permissions'> {
  /** The extension of the person who made the contact. */
  owner: string
  /** Whether another system keeps the contact, so that nobody changes it here. */
  isReadOnly?: true
}

export const placeFields = z.object({
  scope: z.enum([ContactType.GLOBAL, ContactType.PRIVATE, ContactType.DEPARTMENT]),
  department_ids: z.array(z.string()).default([]),
})
/** Where a contact stands in the book. */
export type Place = Pick<Entry, 'scope' | 'department_ids'>

/**
 * A missing text becomes '', so later code can compare and join these fields without asking for
 * undefined.
 */
const text = z.string().max(5000).default('')
/**
 * Zod drops keys that aren't named here. So input can't bring its own id, owner or isReadOnly into
 * an entry, though the parsed fields are spread over it.
 */
export const contactFields = placeFields.extend({
  type: z.enum(PersonType),
  first_name: text,
  last_name: text,
  company: text,
  fb_user_id: text,
  notes: text,
  phones: z.array(z.object({ number: z.string().min(1), label: z.enum(PhoneType) })).default([]),
  emails: z.array(z.object({ email: z.email(), label: z.enum(EmailType) })).default([]),
}) satisfies z.ZodType<ContactFields>
export type Fields = z.infer<typeof contactFields>

/** Brings a number into one form: "+46 70" and "004670" are the same. */
export const plainNumber = (number: string): string => number.replace(/^\s*\+/, '00').replaceAll(/\D/g, '')

/**
 * Trimming leaves no stray space when one of the two names is empty.
 */
export const nameOf = ({ first_name, last_name }: Entry): string => `${first_name} ${last_name}`.trim()

export class Book {
  readonly #pbx: Pbx
  /**
   * The last id only grows, so the id of a removed contact isn't given out again.
   */
  readonly #kept: { entries: Map<string, Entry>; lastId: number }

  constructor(pbx: Pbx) {
    this.#pbx = pbx
    this.#kept = pbx.keep('contact book', () => {
      const entries = demoBook()
      // The count can serve as the last id because the demo contacts are numbered from 1 without
      // gaps.
      return { entries: new Map(entries.map((entry) => [entry.id, entry])), lastId: entries.length }
    })
  }

  rightsOf(person: Person): ContactsConfigResponse {
    const all = { create: true, csv: true }
    // The account setting takes away the global and private places only. In their own departments
    // people keep both rights.
    const elsewhere = person.account.writesOwnDepartmentOnly ? { create: false, csv: false } : all
    const department = this.#departmentIds(person).map((id) => ({ id, permissions: all }))
    return { global: elsewhere, private: elsewhere, department }
  }

  /** Whether a person has a right at a place in the book. Of several departments, one has to be the person's. */
  may(person: Person, right: keyof ScopeRights, { scope, department_ids }: Place): boolean {
    const rights = this.rightsOf(person)
    if (scope === ContactType.GLOBAL || scope === ContactType.PRIVATE) return rights[scope][right]
    // Somebody of department "1" may act on a contact of ["1", "3"]. An empty list of departments
    // gives nobody a right.
    return rights.department.some(({ id, permissions }) => department_ids.includes(id) && permissions[right])
  }

  seenBy(person: Person): Entry[] {
    const own = this.#departmentIds(person)
    return [...this.#kept.entries.values()].filter(({ scope, owner, department_ids }) => {
      if (scope === ContactType.PRIVATE) return owner === person.extension
      return scope === ContactType.GLOBAL || department_ids.some((id) => own.includes(id))
    })
  }

  /** Finds a contact. One that the person may not see counts as missing. */
  find(person: Person, id: string): Entry {
    const entry = this.seenBy(person).find((other) => other.id === id)
    if (!entry) throw new Refusal(404, 'There is no such contact.')
    return entry
  }

  /**
   * A contact out of the person's sight is refused with 404 before the 403 can tell that it
   * exists.
   */
  findToChange(person: Person, id: string): Entry {
    const entry = this.find(person, id)
    if (!this.#mayChange(person, entry)) throw new Refusal(403, 'You may not change this contact.')
    return entry
  }

  show(person: Person, entry: Entry): ExternalContact {
    const { owner, isReadOnly: _, ...contact } = entry
    // Changing the scope takes ownership as well, which is the rule that a change enforces.
    const may = this.#mayChange(person, entry)
    return {
      ...contact,
      permissions: { edit: may, delete: may, merge: may, scopeChange: may && owner === person.extension },
    }
  }

  add(person: Person, fields: Fields): Entry {
    const { extension: owner, userId, name } = person
    const made = { id: String(this.#kept.lastId + 1), owner, created_by: userId, created_by_name: name }
    // The checks run here, before the id is counted up, so a refused contact uses no id and leaves
    // the book as it was.
    const entry = { ...made, contact_owner_name: name, ...this.#written(person, fields) }
    this.#kept.lastId++
    this.#kept.entries.set(entry.id, entry)
    return entry
  }

  change(person: Person, entry: Entry, fields: Fields): Entry {
    if (fields.scope !== entry.scope && entry.owner !== person.extension)
      throw new Refusal(403, 'Only its owner may change who sees a contact.')
    // The entry is changed in place: the map, and an import that still holds the entry, see the
    // new values.
    return Object.assign(entry, this.#written(person, fields))
  }

  remove({ id }: Entry): void {
    this.#kept.entries.delete(id)
  }

  #written(person: Person, fields: Fields) {
    if (!this.may(person, 'create', fields)) throw new Refusal(403, 'You may not keep contacts there.')
    if (!`${fields.first_name}${fields.last_name}`.trim()) throw new Refusal(400, 'A contact needs a name.')
    // Department ids are emptied outside the department scope, so a contact made global doesn't
    // carry old ones along.
    return {
      ...fields,
      department_ids: fields.scope === ContactType.DEPARTMENT ? fields.department_ids : [],
      updated_by: person.name,
      updated_date_time: Math.floor(Date.now() / 1000),
    }
  }

  /**
   * There is no separate right to edit: whoever may create at the contact's place may change it,
   * unless it is read-only.
   */
  #mayChange(person: Person, entry: Entry): boolean {
    return !entry.isReadOnly && this.may(person, 'create', entry)
  }

  #departmentIds(person: Person): string[] {
    // An id is the department's position in the company's list, counted from 1, as text.
    // Reordering that list would hand contacts to other departments.
    return departmentsOf(person).map((name) => String(this.#pbx.company.departments.indexOf(name) + 1))
  }
}
