// Turns the names of fields as servers write them (`user_id`) into the page's own form (`userId`).
import { isRecord } from '#ui/foundation/checks.ts'

export function camelCase(key: string): string {
  const words = key.split(/_+|(?<=[a-z\d])(?=[A-Z])/).filter(Boolean)
  return words
    .map((word, at) => (at ? word.charAt(0).toUpperCase() + word.slice(1).toLowerCase() : word.toLowerCase()))
    .join('')
}

/** Renames the fields of a record, and of all records in lists and in other records. */
export function camelCaseKeys(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(camelCaseKeys)
  if (!isRecord(value)) return value
  return Object.fromEntries(Object.entries(value).map(([key, held]) => [camelCase(key), camelCaseKeys(held)]))
}
