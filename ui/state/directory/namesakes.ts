// Tells colleagues of one name apart: where it repeats in the directory, the extension stands beside it.
import { store } from '#ui/state/store.ts'

export interface Named {
  readonly name: string
  readonly extension?: string
}

/** Empty where the name alone says who it is. */
export const numberBeside = ({ name, extension = '' }: Named): string =>
  store.state.contacts?.isNameShared(name) ? extension : ''

/** As one text; where it may be cut off, `PersonName` keeps the number in view. */
export function distinctName(person: Named): string {
  const number = numberBeside(person)
  return number ? `${person.name} (${number})` : person.name
}

/** For agents, who have names of their own: where one repeats among them, the number follows it. */
export function withDistinctNames<Entry extends { name: string; number: string }>(entries: Entry[]): Entry[] {
  const names = entries.map(({ name }) => name)
  return entries.map((entry) =>
    names.indexOf(entry.name) === names.lastIndexOf(entry.name)
      ? entry
      : { ...entry, name: `${entry.name} (${entry.number})` },
  )
}
