// Whom the search finds: first in the chosen department, then everywhere else.
import { colleagues, hasText, isInDepartments } from '#ui/contacts/directory/colleagues.ts'
import { t } from '#ui/foundation/internationalisation.ts'
import type { Contact } from '#ui/state/directory/contact.ts'
import { store } from '#ui/state/store.ts'

/** Numbers, so that no department's name is one of them. */
export const Department = { ALL: 0, MY: 1 } as const
export type DepartmentChoice = (typeof Department)[keyof typeof Department] | string

export function departmentName(choice: DepartmentChoice): string {
  if (typeof choice === 'string') return choice
  return t(choice === Department.ALL ? 'contacts.all-departments' : 'contacts.my-departments')
}

/** The other departments are searched only once something is typed. */
export function findContacts(
  choice: DepartmentChoice,
  query: string,
): { department: readonly Contact[]; other: readonly Contact[] } {
  const text = query.toLowerCase()
  const everybody = colleagues.value
  const found = text ? everybody.filter(({ name, extension }) => hasText(name, extension, text)) : everybody
  if (choice === Department.ALL) return { department: found, other: [] }
  const wanted = choice === Department.MY ? store.state.currentUser.departments : [choice]
  return {
    department: found.filter((contact) => isInDepartments(contact, wanted)),
    other: query ? found.filter((contact) => !isInDepartments(contact, wanted)) : [],
  }
}

/** The id of a result's element, by which the search field points at it. */
export const resultId = (position: number): string => `contact-search-result-${position}`
