// Takes the markup out of a text that may have some.
import purifier from 'dompurify'
import { t } from '#ui/foundation/internationalisation.ts'
import { decodeTags, escapeText } from '#ui/foundation/texts/escaping.ts'

/** A character that no text has. It takes attributes like "onerror" apart for a while. */
const MARK = '\uFDD0'

/**
 * The longest text whose markup is removed: a tag takes as long to remove as to draw, and a text may have thousands.
 */
const MOST_CHARACTERS = 2000

/** Removes the markup. The result is safe as HTML. A longer text is only escaped, and shows its tags. */
function sanitizeHTML(text: string): string {
  if (!text.includes('<') || text.length > MOST_CHARACTERS) return escapeText(text)
  // Browsers report each "onerror=" to the page's security policy, even while they parse what never runs.
  const marked = text.replaceAll(/(?<=[\s"'/])on(?=[a-z])/gi, `$&${MARK}`)
  const content = purifier.sanitize(marked, { ALLOWED_TAGS: [], RETURN_DOM_FRAGMENT: true })?.textContent
  return escapeText((content ?? '').replaceAll(MARK, ''))
}

/** The result is plain text, for what shows it as text. */
export const withoutMarkup = (text: string): string => decodeTags(sanitizeHTML(text))

export const sanitizeFileName = (name: string): string => sanitizeHTML(name) || t('presence.unknown')
