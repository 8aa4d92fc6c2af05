// Marks where the words of a search stand in a text.
import type { FilterTokens } from '#ui/chat/engine/text/searchTokens.ts'

const escapeRegexCharacters = (value: string): string => value.replace(/[.*+?^${}()|[\]\\]/g, '\\$&')

/** A pattern that matches any of the tokens, as its one group. There is none without tokens. */
export function tokenPattern({ exact, fuzzy }: FilterTokens): RegExp | undefined {
  const whole = exact.map((token) => {
    const literal = escapeRegexCharacters(token)
    // After "café" or "done!" there is no word boundary to find.
    return /^\w/.test(token) ? `\\b${literal}${/\w$/.test(token) ? '\\b' : ''}` : literal
  })
  const all = [...whole, ...fuzzy.map(escapeRegexCharacters)]
  return all.length > 0 ? new RegExp(`(${all.join('|')})`, 'gi') : undefined
}

/** The most matches that are marked in one text: more would take noticeably long to draw. */
const MOST_MARKS = 300

/** Cuts a text into what matches and what lies between. Views draw the pieces as nodes, never as markup. */
export function splitMatches(text: string, pattern: RegExp | undefined): { text: string; marked: boolean }[] {
  const pieces = pattern ? text.split(pattern) : [text]
  const rest = pieces.splice(2 * MOST_MARKS).join('')
  return [...pieces, rest]
    .map((piece, at) => ({ text: piece, marked: at % 2 === 1 }))
    .filter((piece) => piece.text)
}
