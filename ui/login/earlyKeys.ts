// Enters what was typed before the sign-in form was there. `ui/public/early-keys.js` has noted it.
import type { Focusable } from '#ui/login/focusable.ts'

declare global {
  var earlyKeys: string[] | undefined
}

/** What each field is to get: the Tab key leads to the next one. */
function textsOf(keys: readonly string[]): string[] {
  const texts = ['']
  for (const key of keys) {
    const text = texts.at(-1) ?? ''
    if (key === 'Tab') texts.push('')
    else if (key === 'Backspace') texts.splice(-1, 1, text.slice(0, -1))
    else if (key.length === 1) texts.splice(-1, 1, text + key)
  }
  return texts
}

/** @param fields in their order; the first one has just got the focus */
export function enterEarlyKeys(fields: readonly (Focusable | null | undefined)[]): void {
  const texts = textsOf(globalThis.earlyKeys?.splice(0) ?? [])
  for (const [at, text] of texts.entries()) {
    if (at > 0 && !fields[at]) return
    if (at > 0) fields[at]?.focus()
    // oxlint-disable-next-line typescript/no-deprecated -- as if it were typed, so that the form knows of it
    if (text) document.execCommand('insertText', false, text)
  }
}
