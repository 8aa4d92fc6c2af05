// Values on their way into SQLite and out of it. node:sqlite stores a plain number as a fraction, so that a 0 in a text
// column becomes "0.0", and refuses to read integers that a number can't hold.
import type { SQLInputValue, SQLOutputValue } from 'node:sqlite'
import type { SqlRow, SqlValue } from '#host/types/data.ts'

export function toInput(value: SqlValue | undefined): SQLInputValue {
  switch (typeof value) {
    case 'number':
      return Number.isSafeInteger(value) ? BigInt(value) : value
    case 'boolean':
      return value ? 1n : 0n
    case 'undefined':
      return null
    default:
      return value
  }
}

/** Gives integers back as numbers wherever a number holds them exactly. The statement must read them as bigints. */
export function toRow(row: Record<string, SQLOutputValue>): SqlRow {
  for (const column in row) {
    const value = row[column]
    if (typeof value !== 'bigint') continue
    const number = Number(value)
    if (Number.isSafeInteger(number)) row[column] = number
  }
  return row
}

/** Whether a page may send this as a parameter; a missing value is stored as null. */
export function isSqlValue(value: unknown): value is SqlValue {
  if (value === null || value === undefined || value instanceof Uint8Array) return true
  return ['string', 'number', 'bigint', 'boolean'].includes(typeof value)
}
