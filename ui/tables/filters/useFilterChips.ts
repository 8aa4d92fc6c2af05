// The filters in force, in words.
import { computed, toValue } from 'vue'
import type { TableColumn } from '#ui/tables/columns.ts'
import { describeFilter, optionsOf } from '#ui/tables/filters/filterTexts.ts'
import type { Key } from '#ui/tables/filters/filterValues.ts'
import type { TableState } from '#ui/tables/state/useTableState.ts'

export function useFilterChips({ filters }: Pick<TableState, 'filters'>, data: () => readonly unknown[]) {
  /** The texts of chosen values, by column. They are kept, since the last row with a value may go while the filter stays. */
  const found = new Map<string, Map<Key, string>>()

  function namesOf(column: TableColumn, keys: readonly Key[]): ReadonlyMap<Key, string> {
    const declared = optionsOf(toValue(column.meta?.uniqueValues ?? []))
    if (declared.length > 0) return new Map(declared.map(({ key, text }) => [key, text]))
    const known = found.get(column.id) ?? new Map<Key, string>()
    found.set(column.id, known)
    const sought = new Set(keys.filter((key) => !known.has(key)))
    for (const record of data()) {
      if (sought.size === 0) break
      for (const { key, text } of optionsOf([column.accessorFn?.(record)]))
        if (sought.delete(key)) known.set(key, text)
    }
    return known
  }

  return computed(() =>
    filters.value.map(({ column, value }) => ({
      id: column.id,
      label: describeFilter(column, value, namesOf),
    })),
  )
}
