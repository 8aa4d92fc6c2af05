// What the filter pop-over and its editors agree on. An editor starts from the filter in force, and opening changes nothing.
import { computed, ref, toValue } from 'vue'
import { useAppLocale } from '#ui/foundation/internationalisation.ts'
import { useEscapeKey } from '#ui/kit/keys/useEscapeKey.ts'
import type { ColumnMeta } from '#ui/tables/columns.ts'
import { optionsOf, type ShownOption } from '#ui/tables/filters/filterTexts.ts'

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

/** The options of a list editor, and its search. */
export function useOptions(props: EditorProps) {
  const { collator } = useAppLocale()
  const search = ref('')
  const options = computed<ShownOption[]>((before) => {
    const declared = optionsOf(toValue(props.meta.uniqueValues ?? []))
    if (declared.length > 0) return declared
    // Cells may change by themselves, but nothing moves under the pointer while the editor is open.
    if (before?.length) return before
    const distinct = new Map(optionsOf(props.cellValues()).map((option) => [option.key, option]))
    return [...distinct.values()].sort((a, b) => collator.value.compare(a.text, b.text))
  })
  const listed = computed(() =>
    options.value.filter(({ searched }) => searched.includes(search.value.toLowerCase())),
  )
  useEscapeKey(() => (search.value = ''), { active: search })
  return { search, options, listed }
}
