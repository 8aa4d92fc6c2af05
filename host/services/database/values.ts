// Values on their way into SQLite and out of it. node:sqlite stores a plain number as a fraction, so that a 0 in a text
// column becomes "0.0", and refuses to read integers that a number can't hold.
import type { SQLInputValue, SQLOutputValue, StatementSync } from 'node:sqlite'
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

/**
 * Prepares a statement for reading, and gives what makes records of its rows. Built here, they are made faster than
 * SQLite's own; integers become numbers wherever a number holds them exactly.
 */
export function readRows(statement: StatementSync): (values: SQLOutputValue[]) => SqlRow {
  statement.setReadBigInts(true)
  statement.setReturnArrays(true)
  const names = statement.columns().map(({ name }) => name)
  return (values) => {
    const row: SqlRow = {}
    names.forEach((name, index) => (row[name] = toOutput(values[index] ?? null)))
    return row
  }
}

function toOutput(value: SQLOutputValue): SqlValue {
  if (typeof value !== 'bigint') return value
  const number = Number(value)
  return Number.isSafeInteger(number) ? number : value
}

/** Whether a page may send this as a parameter; a missing value is stored as null. */
export function isSqlValue(value: unknown): value is SqlValue {
  if (value === null || value === undefined || value instanceof Uint8Array) return true
  return ['string', 'number', 'bigint', 'boolean'].includes(typeof value)
}
