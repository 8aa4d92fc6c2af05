// Records as searches find them.
import type { ObjectReference, SearchResult } from '#ui/crm/crm.wire.ts'

/** A contact and a lead may have the same id. */
export const isSameRecord = (one: ObjectReference, other: ObjectReference | undefined): boolean =>
  one.id === other?.id && one.type === other.type

export const filterHits = (hits: readonly SearchResult[], text: string): SearchResult[] =>
  hits.filter(({ title, phones, emails }) =>
    [title, ...phones, ...emails].some((one) => one.toLowerCase().includes(text.toLowerCase())),
  )
