// What WhatsApp asks of a template.
import {
  extractPlaceholderNumbers,
  isPlaceholderSequenceValid,
  splitAtPlaceholders,
} from '#ui/foundation/texts/placeholders.ts'
import type { TemplateDraft } from '#ui/contactCentre/engine/whatsappTemplatesStore.ts'
import type { MessageKey } from '#ui/foundation/internationalisation.ts'

/** WhatsApp's own limits, in UTF-16 units. */
export const TITLE_MAX_LENGTH = 512
export const MESSAGE_MAX_LENGTH = 1024

/** Blanks around a title don't count, since they aren't sent. */
export const isTitleValid = (title: string): boolean => /^[a-z0-9_]+$/.test(title.trim())

/** Makes a valid title of what was typed; empty where nothing of it can be kept. */
export const suggestTitle = (title: string): string =>
  title
    .toLowerCase()
    .trim()
    .replaceAll(/\s+/g, '_')
    .replaceAll(/[^a-z0-9_]/g, '')

/** What may keep WhatsApp from approving the message. */
export function warningsOf(message: string): MessageKey[] {
  const texts = splitAtPlaceholders(message).filter((_, at) => at % 2 === 0)
  const count = extractPlaceholderNumbers(message).length
  if (count === 0) return []
  const words = message.trim().split(/\s+/).length
  const [first, ...rest] = texts.map((text) => text.trim() === '')
  const last = rest.pop()
  return [
    ...(first || last ? (['cc.whatsapp-templates.warning-starts-ends-placeholder'] as const) : []),
    ...(count + 2 > words ? (['cc.whatsapp-templates.warning-too-many-variables'] as const) : []),
    ...(rest.includes(true) ? (['cc.whatsapp-templates.warning-adjacent-variables'] as const) : []),
  ]
}

export const canProceed = ({ title, language, message }: TemplateDraft): boolean =>
  isTitleValid(title) && language !== '' && message.trim() !== '' && isPlaceholderSequenceValid(message)

/** The message with the next placeholder at its end, or as it is where there is no room for one. */
export function withNextPlaceholder(message: string): string {
  const next = (extractPlaceholderNumbers(message).at(-1) ?? 0) + 1
  const longer = `${message}${message && !message.endsWith(' ') ? ' ' : ''}{{${next}}}`
  return longer.length > MESSAGE_MAX_LENGTH ? message : longer
}
