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
