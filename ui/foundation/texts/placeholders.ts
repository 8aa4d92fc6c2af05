// The numbered places of a WhatsApp template, as in "Hello {{1}}".

const WHATSAPP_PLACEHOLDER_REGEX = /\{\{(\d+)\}\}/g

/** As they stand in the text, repeats included. */
export const extractPlaceholdersInOrder = (message: string): number[] =>
  [...message.matchAll(WHATSAPP_PLACEHOLDER_REGEX)].map(([, digits]) => Number(digits))

/** Each once, ascending. */
export const extractPlaceholderNumbers = (message: string): number[] =>
  [...new Set(extractPlaceholdersInOrder(message))].sort((a, b) => a - b)
