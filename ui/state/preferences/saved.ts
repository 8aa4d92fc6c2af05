// How the signed-in user's preferences lie in the page storage: a section is one record, or has a key for each of them.
import { parseRecord } from '#ui/foundation/checks.ts'
import { pageStorage } from '#ui/foundation/pageStorage.ts'
import { linesOf, type Section, type Values } from '#ui/state/preferences/table.ts'
import { session } from '#ui/state/session/session.ts'

/** How the keys begin where each preference has its own, as in 'preferences-phone-confirm-number-nora'. */
const ownKeys: Partial<Record<Section, string>> & { phone: string } = {
  phone: 'preferences-phone',
  callPopup: 'preferences-call-popup',
  search: 'settings',
}

/** A preference's name as it stands in a key. */
const hyphenated = (name: string) => name.replaceAll(/[A-Z]/g, (letter) => `-${letter.toLowerCase()}`)
const recordKey = (section: Section) => `preferences-${section}-${session.currentUserId}`
const ownKey = (start: string, name: string) => `${start}-${hyphenated(name)}-${session.currentUserId}`

/** The saved values of a section, with the default for whatever isn't saved. */
export function readSaved<S extends Section>(section: S): Values[S] {
  const start = ownKeys[section]
  const record = start ? undefined : parseRecord(pageStorage.getItem(recordKey(section)))
  const values = linesOf(section).map(([name, { read, savedAs = name, inOldRecords }]) => [
    name,
    start
      ? read(pageStorage.getItem(ownKey(start, name)))
      : read(record?.[savedAs] ?? (record && inOldRecords)),
  ])
  return Object.fromEntries(values) as Values[S]
}

/** Without a signed-in user there is nobody to save it for. */
export function save(section: Section, changed: string, value: unknown): void {
  if (!session.currentUserId) return
  const start = ownKeys[section]
  if (!start) {
    const values = { ...readSaved(section), [changed]: value } as Record<string, unknown>
    const fields = linesOf(section).map(([name, { savedAs = name }]) => [savedAs, values[name]])
    pageStorage.setItem(recordKey(section), JSON.stringify(Object.fromEntries(fields)))
  } else if (value === null) pageStorage.removeItem(ownKey(start, changed))
  else pageStorage.setItem(ownKey(start, changed), typeof value === 'string' ? value : JSON.stringify(value))
}

/** Whether the user has ever chosen it. */
export const isPhonePreferenceSaved = (name: keyof Values['phone']): boolean =>
  pageStorage.getItem(ownKey(ownKeys.phone, name)) !== null
