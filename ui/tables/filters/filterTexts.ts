// Options and filters in words, for the editors and the chips.
import { isRecord } from '#ui/foundation/checks.ts'
import { d, t } from '#ui/foundation/internationalisation.ts'
import { getColumnHeaderLabel, type TableColumn } from '#ui/tables/columns.ts'
import {
  CheckboxFilters,
  chosenKeys,
  FilterType,
  isComparison,
  isDateRangeFilterValue,
  isKey,
  isLogicFilter,
  isScopeFilter,
  type Key,
  type Option,
  type ScopeFilter,
} from '#ui/tables/filters/filterValues.ts'

export interface ShownOption {
  key: Key
  text: string
  /** What the search looks at, in lower case. */
  searched: string
}

function showOption(option: Option): ShownOption {
  const {
    value,
    id = value,
    label,
  } = typeof option === 'object' ? option : { value: option, id: option, label: '' }
  return { key: id, text: label ? `${label} ${value}` : String(value), searched: String(value).toLowerCase() }
}

const isOption = (value: unknown): value is Option =>
  value !== '' && isKey(isRecord(value) ? value.value : value)

/** The options among cell values, each of which may be a list. */
export const optionsOf = (values: readonly unknown[]): ShownOption[] =>
  values.flat().filter(isOption).map(showOption)

export const scopeText = (scope: ScopeFilter['scope']): string =>
  scope === 'department'
    ? t('contacts.department', 2)
    : t(scope === 'global' ? 'external-contacts.global' : 'external-contacts.private')

/** In the order of `NumberFilters`. */
const SIGNS = ['>', '<', '=']
const day = (seconds: number) => d(seconds * 1000, 'short')

type NamesOf = (column: TableColumn, keys: readonly Key[]) => ReadonlyMap<Key, string>

function describeValue(column: TableColumn, value: unknown, namesOf: NamesOf): string {
  if (isScopeFilter(value))
    return scopeText(value.scope) + (value.departmentIds.length > 0 ? ` (${value.departmentIds.length})` : '')
  if (isComparison(value)) return `${SIGNS[value.filterType]} ${value.value}`
  if (isDateRangeFilterValue(value)) return [...new Set([day(value.from), day(value.to)])].join(' – ')
  if (column.meta?.filterType === FilterType.DATE) return day(Number(value))
  if (isKey(value)) return String(value)
  const keys = chosenKeys(value)
  const names = namesOf(column, keys)
  const texts = keys.map((key) => names.get(key) ?? key)
  return texts.join(isLogicFilter(value) && value.filterType === CheckboxFilters.MATCH_ALL ? ' + ' : ', ')
}

export const describeFilter = (column: TableColumn, value: unknown, namesOf: NamesOf): string =>
  `${t('common.label', { text: getColumnHeaderLabel(column) })} ${describeValue(column, value, namesOf)}`
