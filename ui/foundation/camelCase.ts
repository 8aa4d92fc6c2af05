// Names of fields as servers write them, in the page's own form.
import { isRecord } from '#ui/foundation/checks.ts'

export function camelCase(key: string): string {
  const words = key.split(/_+|(?<=[a-z\d])(?=[A-Z])/).filter(Boolean)
  return words
    .map((word, at) => (at ? word.charAt(0).toUpperCase() + word.slice(1).toLowerCase() : word.toLowerCase()))
    .join('')
}

/** Of records in lists and in other records, too. */
export function camelCaseKeys(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(camelCaseKeys)
  if (!isRecord(value)) return value
  return Object.fromEntries(Object.entries(value).map(([key, held]) => [camelCase(key), camelCaseKeys(held)]))
}
