// The part of a message that a row has room for.

/** How much stays before the word that was searched for. */
const LEAD = 14
/** The length of an excerpt. It is more than any row shows; a message may have thousands of characters. */
const LENGTH = 400

/**
 * Cuts the text to what a row can show. It begins shortly before the first match, where that would lie beyond the end
 * of the row.
 */
export function excerpt(text: string, pattern?: RegExp): string {
  const match = pattern ? text.search(pattern) : -1
  if (match <= LEAD) return text.slice(0, LENGTH)
  const word = text.indexOf(' ', match - LEAD) + 1
  const start = word > 0 && word <= match ? word : match
  return `…${text.slice(start, start + LENGTH)}`
}
