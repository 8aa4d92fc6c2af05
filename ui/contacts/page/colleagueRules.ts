// How the table of colleagues sorts, filters and searches.
import { computed } from 'vue'
import { colleagues, isInDepartments } from '#ui/contacts/directory/colleagues.ts'
import { PresenceStatus } from '#ui/session/presence.wire.ts'
import type { Contact } from '#ui/state/directory/contact.ts'
import { store } from '#ui/state/store.ts'
import { textOf, type TableRow } from '#ui/tables/columns.ts'
import { chosenKeys } from '#ui/tables/filters/filterValues.ts'

type Row = TableRow<Contact>

const { IDLE, ONCALL, BUSY, DND, AFK, CUSTOM, OFFLINE } = PresenceStatus

export const MY_DEPARTMENTS_FILTER_ID = '__my_departments__'
export const PRESENCE_STATUS_FILTER_OPTIONS = [IDLE, BUSY, DND, ONCALL, AFK, OFFLINE]
const PRESENCE_SORT_ORDER = new Map<unknown, number>(
  [IDLE, ONCALL, BUSY, DND, AFK, CUSTOM, OFFLINE].map((status, rank) => [String(status), rank]),
)

/**
 * Each colleague's place in the order of names. The names are compared once for each directory, not at every change of
 * somebody's presence.
 */
const placeByName = computed(() => new Map(colleagues.value.map((contact, place) => [contact, place])))

/** The colleagues that the table lists, in the directory's order. */
export const listedColleagues = computed(() => {
  const listed = placeByName.value
  return (store.state.contacts?.array ?? []).filter((contact) => listed.has(contact))
})

export function comparers() {
  const places = placeByName.value
  const byName = (a: Row, b: Row) => (places.get(a.original) ?? 0) - (places.get(b.original) ?? 0)
  const unknown = PRESENCE_SORT_ORDER.get(String(CUSTOM)) ?? 0
  const rankOf = (status: unknown) => PRESENCE_SORT_ORDER.get(status) ?? unknown
  function byPresence(a: Row, b: Row, columnId: string): number {
    const first = a.getValue(columnId)
    const second = b.getValue(columnId)
    return (first !== second && rankOf(first) - rankOf(second)) || byName(a, b)
  }
  return { byName, byPresence }
}

export function departmentFilter({ original }: Row, _columnId: string, filterValue: unknown): boolean {
  const names = chosenKeys(filterValue).flatMap((key) =>
    key === MY_DEPARTMENTS_FILTER_ID ? store.state.currentUser.departments : String(key),
  )
  return isInDepartments(original, names)
}

const bare = (number: string) => number.toLowerCase().replaceAll(/[\s()+-]/g, '')

/**
 * Whether one of the numbers holds the text, however either is written. A text of nothing but blanks and signs is in
 * none.
 */
export function hasNumber(numbers: unknown, text: string): boolean {
  if (!Array.isArray(numbers) || numbers.length === 0) return false
  const wanted = bare(text)
  return wanted !== '' && numbers.some((number) => bare(textOf(number)).includes(wanted))
}
