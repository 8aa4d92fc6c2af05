// Takes the markup out of a text that may have some.
import purifier from 'dompurify'
import { t } from '#ui/foundation/internationalisation.ts'
import { decodeTags, escapeText } from '#ui/widgets/text/escaping.ts'

/** The result is safe as HTML. */
export function sanitizeHTML(text: string): string {
  if (!text.includes('<')) return escapeText(text)
  return escapeText(
    purifier.sanitize(text, { ALLOWED_TAGS: [], RETURN_DOM_FRAGMENT: true })?.textContent ?? '',
  )
}

/** The result is plain text, for what shows it as text. */
export const withoutMarkup = (text: string): string => decodeTags(sanitizeHTML(text))

export const sanitizeFileName = (name: string): string => sanitizeHTML(name) || t('presence.unknown')
