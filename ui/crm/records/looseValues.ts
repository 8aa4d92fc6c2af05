// A CRM's values may have any form: these read one as what it should be.
import { isRecord } from '#ui/foundation/checks.ts'

/** A text or a number as a text; anything else is empty. */
export const textOf = (value: unknown): string =>
  typeof value === 'string' || typeof value === 'number' ? String(value) : ''
export const membersOf = (value: unknown): Record<string, unknown> => (isRecord(value) ? value : {})
