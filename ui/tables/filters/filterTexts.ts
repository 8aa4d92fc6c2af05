// Options and filters in words, for the editors and the chips.
import { toValue } from 'vue'
import { d, t } from '#ui/foundation/internationalisation.ts'
import { getColumnHeaderLabel, type TableColumn } from '#ui/tables/columns.ts'
import {
  CheckboxFilters,
  chosenKeys,
  FilterType,
  isComparison,
  isDateRangeFilterValue,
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

export function showOption(option: Option): ShownOption {
  const {
    value,
    id = value,
    label,
  } = typeof option === 'object' ? option : { value: option, id: option, label: '' }
  return { key: id, text: label ? `${label} ${value}` : String(value), searched: String(value).toLowerCase() }
}

export const scopeText = (scope: ScopeFilter['scope']): string =>
  scope === 'department'
    ? t('contacts.department', 2)
    : t(scope === 'global' ? 'external-contacts.global' : 'external-contacts.private')

/** In the order of `NumberFilters`. */
const SIGNS = ['>', '<', '=']
const day = (seconds: number) => d(seconds * 1000, 'short')

function describeValue({ meta }: TableColumn, value: unknown): string {
  if (isScopeFilter(value))
    return scopeText(value.scope) + (value.departmentIds.length > 0 ? ` (${value.departmentIds.length})` : '')
  if (isComparison(value)) return `${SIGNS[value.filterType]} ${value.value}`
  if (isDateRangeFilterValue(value)) return [...new Set([day(value.from), day(value.to)])].join(' – ')
  if (meta?.filterType === FilterType.DATE) return day(Number(value))
  const options = toValue(meta?.uniqueValues ?? []).map(showOption)
  const texts = chosenKeys(value).map((key) => options.find((option) => option.key === key)?.text ?? key)
  return texts.join(isLogicFilter(value) && value.filterType === CheckboxFilters.MATCH_ALL ? ' + ' : ', ')
}

export const describeFilter = (column: TableColumn, value: unknown): string =>
  `${getColumnHeaderLabel(column)}: ${describeValue(column, value)}`
