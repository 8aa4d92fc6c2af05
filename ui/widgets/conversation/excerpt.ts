// The part of a message that a row has room for.

/** How much stays before the word that was searched for. */
const LEAD = 14
/** More than any row shows. A message may have thousands. */
const LENGTH = 400

/** Begins shortly before the first match, where that would lie beyond the end of the row. */
export function excerpt(text: string, pattern?: RegExp): string {
  const match = pattern ? text.search(pattern) : -1
  if (match <= LEAD) return text.slice(0, LENGTH)
  const word = text.indexOf(' ', match - LEAD) + 1
  const start = word > 0 && word <= match ? word : match
  return `…${text.slice(start, start + LENGTH)}`
}
