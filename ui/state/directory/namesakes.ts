// Tells people of one name apart: where it repeats, the extension of a colleague or the number of a customer stands beside it.
import type { Contact } from '#ui/state/directory/contact.ts'
import { readableNumber } from '#ui/state/directory/phoneNumber.ts'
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

/** Somebody who may be no colleague. */
interface Reached {
  readonly name: string
  /** An extension, an outside number or an e-mail address. */
  readonly number: string
}

/**
 * For a list of people of whom not all are colleagues. The function that it returns gives the number beside one of them,
 * and nothing where no other number there, and nobody in the directory, goes by that name.
 */
export function numbersAmong(people: Iterable<Reached>): (person: Reached, colleague?: Contact) => string {
  const numbers = new Map<string, Set<string>>()
  for (const { name, number } of people) {
    const key = name.toLowerCase()
    const known = numbers.get(key)
    if (known) known.add(number)
    else numbers.set(key, new Set([number]))
  }
  return ({ name, number }, colleague = store.state.contacts?.getByExtension(number)) => {
    const isShared =
      (numbers.get(name.toLowerCase())?.size ?? 0) > 1 ||
      store.state.contacts?.isNameOfAnother(name, colleague)
    return name && isShared ? readableNumber(number) : ''
  }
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
