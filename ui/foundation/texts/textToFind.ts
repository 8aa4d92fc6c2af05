// What to look for when somebody searches for a text. A number is stored as "00" or "+" and digits.
import { dialledForm } from '#ui/foundation/texts/dialledForm.ts'

export function textToFind(text: string): string {
  const bare = /^\s*\+/.test(text) ? dialledForm(text) : text.replaceAll(/\s/g, '')
  return /^\+?\d+$/.test(bare) ? bare.replace('+', '') : text
}
