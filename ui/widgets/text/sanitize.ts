// Takes the markup out of a text that may have some.
import purifier from 'dompurify'
import { t } from '#ui/foundation/internationalisation.ts'
import { escapeText } from '#ui/widgets/text/escaping.ts'

/** The result is safe as HTML; `decodeTags` makes plain text of it. */
export function sanitizeHTML(text: string): string {
  if (!text.includes('<')) return escapeText(text)
  return escapeText(
    purifier.sanitize(text, { ALLOWED_TAGS: [], RETURN_DOM_FRAGMENT: true })?.textContent ?? '',
  )
}

export const sanitizeFileName = (name: string): string => sanitizeHTML(name) || t('presence.unknown')
