// What the filter pop-over and its editors agree on. An editor starts from the filter in force, and opening changes nothing.
import { computed, ref, toValue } from 'vue'
import { isRecord } from '#ui/foundation/checks.ts'
import { useAppLocale } from '#ui/foundation/internationalisation.ts'
import { useEscapeKey } from '#ui/kit/keys/useEscapeKey.ts'
import type { ColumnMeta } from '#ui/tables/columns.ts'
import { showOption, type ShownOption } from '#ui/tables/filters/filterTexts.ts'
import { isKey, type Option } from '#ui/tables/filters/filterValues.ts'

export interface EditorProps {
  /** Names the editor's field. */
  title: string
  meta: ColumnMeta
  columnFilterValue: unknown
  /** The server filters. */
  manual: boolean
  /** The column's distinct cell values. */
  cellValues: () => unknown[]
}

export interface Editor {
  isApplyDisabled: boolean
  /** What Apply makes the column's filter; an empty value removes it. */
  filterValue: () => unknown
}

const isOption = (value: unknown): value is Option =>
  value !== '' && isKey(isRecord(value) ? value.value : value)

/** The options of a list editor, and its search. */
export function useOptions(props: EditorProps) {
  const { collator } = useAppLocale()
  const search = ref('')
  const options = computed<ShownOption[]>(() => {
    const declared = toValue(props.meta.uniqueValues ?? [])
    if (declared.length > 0) return declared.map(showOption)
    const found = props.cellValues().flat().filter(isOption).map(showOption)
    const distinct = new Map(found.map((option) => [option.key, option]))
    return [...distinct.values()].sort((a, b) => collator.value.compare(a.text, b.text))
  })
  const listed = computed(() =>
    options.value.filter(({ searched }) => searched.includes(search.value.toLowerCase())),
  )
  useEscapeKey(() => (search.value = ''), { intercept: true, active: search })
  return { search, options, listed }
}
