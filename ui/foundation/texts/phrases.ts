// Messages that travel as plain text, such as the reason of a failed sign-in, and still follow the language while they show.
import { t, type MessageKey } from '#ui/foundation/internationalisation.ts'

const wordings = new Map<string, () => string>()

/** The texts of the keys, one after another, as `t` gives them. */
export function phrase(keys: MessageKey | readonly MessageKey[], named: Record<string, string> = {}): string {
  const word = () =>
    [keys]
      .flat()
      .map((key) => t(key, named))
      .join(' ')
  const text = word()
  wordings.set(text, word)
  return text
}

/** A phrase in the current language. Any other text, such as a server's own words, stays as it is. */
export const rephrase = (text: string): string => wordings.get(text)?.() ?? text
