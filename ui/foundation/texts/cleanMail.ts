// Makes a stranger's mail harmless without changing how it looks: for the frame that shows it, the editor and a forward.
import makePurifier, { type Config, type DOMPurify, type WindowLike } from 'dompurify'
import { onEnd } from '#ui/foundation/endings.ts'

/** So many mails, the newest, are remembered: one comes through several doors, and cleaning costs six times a parse. */
const REMEMBERED = 100

const cleaned = new Map<string, string>()
onEnd('user', () => cleaned.clear())

let purifier: DOMPurify | undefined

/** One of its own, since its hook would change the links of every other text, too. */
function ownPurifier(): DOMPurify {
  // Browsers report each "onerror=" to the page's security policy even while they parse what never runs, but not in a
  // window that is gone.
  const frame = document.createElement('iframe')
  document.body.append(frame)
  const own = makePurifier(frame.contentWindow as unknown as WindowLike)
  frame.remove()
  own.addHook('afterSanitizeAttributes', (element) => {
    if (!/^(?:a|area)$/i.test(element.nodeName)) return
    // A link that names one of the program's own windows would open in it.
    element.setAttribute('target', '_blank')
    element.setAttribute('rel', 'noopener noreferrer')
  })
  return own
}

const FORM_PARTS = ['form', 'input', 'button', 'select', 'textarea']

function sanitize(html: string, config: Config): string {
  purifier ??= ownPurifier()
  return purifier.sanitize(html, { TRUSTED_TYPES_POLICY: null, ...config })
}

/**
 * A whole document, since most styles of a mail stand in its head. They reach the page around it, so it belongs into a
 * frame of its own.
 */
export function cleanMail(html: string): string {
  const known = cleaned.get(html)
  if (known !== undefined) return known
  const clean = sanitize(html, { WHOLE_DOCUMENT: true, FORBID_TAGS: FORM_PARTS })
  const [oldest] = cleaned.keys()
  if (cleaned.size >= REMEMBERED && oldest !== undefined) cleaned.delete(oldest)
  cleaned.set(html, clean)
  return clean
}

/** For the editor, which is a part of the page: no document, and no style sheet. */
export const cleanMailText = (html: string): string =>
  sanitize(html, { FORBID_TAGS: [...FORM_PARTS, 'style'] })
