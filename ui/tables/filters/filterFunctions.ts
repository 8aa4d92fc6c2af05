// Whether a row passes a column's filter, for tables that hold all their rows.
import { isRecord } from '#ui/foundation/checks.ts'
import { parseTimeStringToMinutes } from '#ui/foundation/time/duration.ts'
import { textToFind } from '#ui/foundation/texts/textToFind.ts'
import { textOf } from '#ui/tables/columns.ts'
import {
  CheckboxFilters,
  extractValue,
  isComparison,
  isDateRangeFilterValue,
  isLogicFilter,
  normalizeToArray,
  NumberFilters,
  type FilterRow,
} from '#ui/tables/filters/filterValues.ts'

const keysOf = (value: unknown) => normalizeToArray(value).map(extractValue)

/** Returns a function that tells whether a cell's value has the text. Numbers are also found as they are shown. */
export function finderOf(text: string): (value: unknown) => boolean {
  const wanted = [...new Set([text, textToFind(text)])].map((one) => one.toLowerCase())
  return (value) => {
    const held = textOf(value).toLowerCase()
    return wanted.some((one) => held.includes(one))
  }
}

export const textFilter = (row: FilterRow, columnId: string, filterValue: unknown): boolean =>
  finderOf(textOf(filterValue))(row.getValue(columnId))

export function checkboxFilter(row: FilterRow, columnId: string, filterValue: unknown): boolean {
  const chosen = keysOf(filterValue ?? [])
  return chosen.length === 0 || keysOf(row.getValue(columnId)).some((key) => chosen.includes(key))
}

export function advancedCheckboxFilter(row: FilterRow, columnId: string, filterValue: unknown): boolean {
  if (!isLogicFilter(filterValue)) return true
  if (filterValue.filterType === CheckboxFilters.MATCH_ANY)
    return checkboxFilter(row, columnId, filterValue.value)
  const held = keysOf(row.getValue(columnId))
  return filterValue.value.every((key) => held.includes(key))
}

function applyNumericComparison(filterType: number, rowValue: number, filterValue: number): boolean {
  if (filterType === NumberFilters.GREATER_THAN) return rowValue > filterValue
  if (filterType === NumberFilters.LESS_THAN) return rowValue < filterValue
  return filterType !== NumberFilters.EQUAL || rowValue === filterValue
}

export function numberFilter(row: FilterRow, columnId: string, filterValue: unknown): boolean {
  if (!isComparison(filterValue)) return true
  let cell = row.getValue(columnId)
  for (const name of filterValue.path?.split('.') ?? []) cell = isRecord(cell) ? cell[name] : undefined
  return (
    typeof cell === 'number' &&
    applyNumericComparison(filterValue.filterType, cell, Number(filterValue.value))
  )
}

/** Compares whole minutes. The cell holds seconds. */
export function timeFilterFn(row: FilterRow, columnId: string, filterValue: unknown): boolean {
  if (!isComparison(filterValue)) return true
  const seconds = row.getValue(columnId)
  const minutes = parseTimeStringToMinutes(String(filterValue.value))
  return (
    typeof seconds === 'number' &&
    applyNumericComparison(filterValue.filterType, Math.floor(seconds / 60), minutes)
  )
}

const normalizeToDayStart = (seconds: number) => new Date(seconds * 1000).setHours(0, 0, 0, 0)

/** The cell holds seconds since the epoch; a filter of one such number means its whole day. */
export function dateFilter(row: FilterRow, columnId: string, filterValue: unknown): boolean {
  if (filterValue === undefined || filterValue === null) return true
  const moment = row.getValue(columnId)
  if (typeof moment !== 'number') return false
  if (isDateRangeFilterValue(filterValue)) return moment >= filterValue.from && moment <= filterValue.to
  return typeof filterValue !== 'number' || normalizeToDayStart(moment) === normalizeToDayStart(filterValue)
}
