// The kinds of value that a preference can hold. Each reads what was saved, and gives its default for anything damaged.
import { textOrEmpty } from '#ui/foundation/checks.ts'

export interface Kind<Value> {
  /** Takes the value itself or its text. Without one it gives the default. */
  readonly read: (saved?: unknown) => Value
  /** The preference's name in the record of its section, where it has another one there. */
  readonly savedAs?: string
  /**
   * The value for a record that lacks the preference, where that isn't the default. Such a record is older than the preference.
   */
  readonly inOldRecords?: Value
}

type More<Value> = Omit<Kind<Value>, 'read'>

export const flag = (initial: boolean, more: More<boolean> = {}): Kind<boolean> => ({
  ...more,
  read: (saved) => (saved === !initial || saved === String(!initial) ? !initial : initial),
})

export const text = (more: More<string> = {}): Kind<string> => ({ ...more, read: textOrEmpty })

interface Limits {
  readonly min: number
  readonly max: number
}

/** A number outside the limits becomes the nearest within. */
export const amount = (
  initial: number,
  { min, max, ...more }: Limits & More<number>,
): Kind<number> & Limits & { readonly initial: number } => ({
  ...more,
  initial,
  min,
  max,
  read(saved) {
    const number = Number.parseFloat(String(saved))
    return Number.isFinite(number) ? Math.min(max, Math.max(min, number)) : initial
  },
})

/** One of the values of an enumeration. */
export const choice = <Value extends string, Initial extends Value | null>(
  enumeration: Readonly<Record<string, Value>>,
  initial: Initial,
): Kind<Value | Initial> & { readonly choices: readonly Value[] } => {
  const choices = Object.values(enumeration)
  return { choices, read: (saved) => choices.find((known) => known === saved) ?? initial }
}
