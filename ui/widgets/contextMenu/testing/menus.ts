// Reads and uses a menu's entries as a user would, by their texts.
import type { MenuEntry } from '#ui/widgets/contextMenu/entries.ts'

export const textsOf = (entries: readonly MenuEntry[] = []): string[] => entries.map(({ text }) => text)

/** Follows the texts from menu to submenu. */
export function entryAt(entries: readonly MenuEntry[], text: string, ...further: string[]): MenuEntry {
  const entry = entries.find((other) => other.text === text)
  if (!entry) throw new Error(`No "${text}" among ${textsOf(entries).join(', ')}`)
  const [next, ...rest] = further
  return next === undefined ? entry : entryAt(entry.submenu ?? [], next, ...rest)
}
