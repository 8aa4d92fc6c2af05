// The numbered places of a WhatsApp template, as in "Hello {{1}}".

const WHATSAPP_PLACEHOLDER_REGEX = /\{\{(\d+)\}\}/g

/** The numbers of the places as they stand in the text, repeats included. */
export const extractPlaceholdersInOrder = (message: string): number[] =>
  [...message.matchAll(WHATSAPP_PLACEHOLDER_REGEX)].map(([, digits]) => Number(digits))

/** The numbers of the places, each once, ascending. */
export const extractPlaceholderNumbers = (message: string): number[] =>
  [...new Set(extractPlaceholdersInOrder(message))].sort((a, b) => a - b)

/** Whether they are numbered 1, 2, 3 and so on from the start of the text, each once. */
export const isPlaceholderSequenceValid = (message: string): boolean =>
  [...message.matchAll(WHATSAPP_PLACEHOLDER_REGEX)].every(([, digits], at) => digits === String(at + 1))

/** The text before each place and its number take turns; the last is the text after all. */
export const splitAtPlaceholders = (message: string): string[] => message.split(WHATSAPP_PLACEHOLDER_REGEX)

/** What goes where, by number. */
export type PlaceholderValues = Readonly<Record<number, string>>

/** A place without a value stays as it is. */
export const fillPlaceholders = (message: string, values: PlaceholderValues): string =>
  message.replace(WHATSAPP_PLACEHOLDER_REGEX, (place, digits: string) => values[Number(digits)] || place)

/** The values in the order of their places' numbers, which may have gaps. */
export const valuesInOrder = (message: string, values: PlaceholderValues): string[] =>
  extractPlaceholderNumbers(message).map((place) => values[place] ?? '')

export const areAllFilled = (message: string, values: PlaceholderValues): boolean =>
  valuesInOrder(message, values).every((value) => value.trim())
