// The kinds of column filter, and the form of the value that each one's editor writes.
import { isRecord } from '#ui/foundation/checks.ts'

type ValueOf<Members> = Members[keyof Members]

export const FilterType = {
  CHECKBOX: 'checkbox',
  SEARCHABLE_CHECKBOX: 'searchable-checkbox',
  LOGIC_CHECKBOX: 'logic-checkbox',
  TEXT: 'text',
  TIME: 'time',
  DATE: 'date',
  NUMBER: 'number',
  RADIO: 'radio',
  CONTACT_TYPE: 'contact-type',
} as const
export type FilterType = ValueOf<typeof FilterType>

export const NumberFilters = { GREATER_THAN: 0, LESS_THAN: 1, EQUAL: 2 } as const
export type NumberFilters = ValueOf<typeof NumberFilters>

export const CheckboxFilters = { MATCH_ALL: 0, MATCH_ANY: 1 } as const
export type CheckboxFilters = ValueOf<typeof CheckboxFilters>

export interface FilterRow {
  getValue(columnId: string): unknown
}

export type Key = string | number
export type Option = Key | { value: Key; id?: Key; label?: string }

export interface LogicFilter {
  filterType: CheckboxFilters
  value: Key[]
}

export interface Comparison {
  filterType: NumberFilters
  /** A number, or a duration as "HH:MM" or "HH:MM:SS". */
  value: Key
  path?: string
}

/** A range in seconds since the epoch, both ends included. */
export interface DateRange {
  from: number
  to: number
}

export interface ScopeFilter {
  scope: 'global' | 'department' | 'private'
  departmentIds: Key[]
}

export const isKey = (value: unknown): value is Key => typeof value === 'string' || Number.isFinite(value)
const isKeys = (value: unknown): value is Key[] => Array.isArray(value) && value.every(isKey)
const isMoment = (value: unknown): value is number =>
  typeof value === 'number' && !Number.isNaN(new Date(value * 1000).getTime())
const isAmong = (value: unknown, known: object) => Object.values(known).includes(value)

export const isLogicFilter = (value: unknown): value is LogicFilter =>
  isRecord(value) && isAmong(value.filterType, CheckboxFilters) && isKeys(value.value)

export const isComparison = (value: unknown): value is Comparison =>
  isRecord(value) &&
  isAmong(value.filterType, NumberFilters) &&
  isKey(value.value) &&
  typeof (value.path ?? '') === 'string'

export const isDateRangeFilterValue = (value: unknown): value is DateRange =>
  isRecord(value) && isMoment(value.from) && isMoment(value.to)

export const isScopeFilter = (value: unknown): value is ScopeFilter =>
  isRecord(value) && isAmong(value.scope, ['global', 'department', 'private']) && isKeys(value.departmentIds)

const forms: Record<FilterType, (value: unknown) => boolean> = {
  checkbox: isKeys,
  'searchable-checkbox': isKeys,
  'logic-checkbox': isLogicFilter,
  radio: (value) => isKeys(value) && value.length === 1,
  text: (value) => typeof value === 'string',
  number: (value) => isComparison(value) && typeof value.value === 'number',
  time: (value) => isComparison(value) && /^\d\d(:\d\d){1,2}$/.test(String(value.value)),
  date: (value) => isMoment(value) || isDateRangeFilterValue(value),
  'contact-type': isScopeFilter,
}

/** Whether the editor of that kind could have written the value. A server gets no match rule. */
export function hasFormOf(kind: FilterType = FilterType.TEXT, value: unknown, isForServer = false): boolean {
  return isForServer && kind === FilterType.LOGIC_CHECKBOX ? isKeys(value) : forms[kind](value)
}

/** What is chosen, without the rule that it is compared by. */
const parseFilterValue = (value: unknown): unknown =>
  isRecord(value) && 'value' in value ? value.value : value

/** The key by which an option, or a cell's value, is chosen. */
export const extractValue = (value: unknown): unknown => (isRecord(value) ? (value.id ?? value.value) : value)

export const normalizeToArray = (value: unknown): unknown[] => (Array.isArray(value) ? value : [value])

export const chosenKeys = (value: unknown): Key[] => normalizeToArray(parseFilterValue(value)).filter(isKey)

/** The last one chosen stands at the end. */
export const toggled = (keys: readonly Key[], key: Key): Key[] =>
  keys.includes(key) ? keys.filter((other) => other !== key) : [...keys, key]
