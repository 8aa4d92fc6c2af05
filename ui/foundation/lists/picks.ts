// Lists of picked people, who are told apart by their extensions. Thousands may come or go in one step.

interface Picked {
  readonly extension: string
}

export function withoutPicks<Entry extends Picked>(list: readonly Entry[], gone: readonly Picked[]): Entry[] {
  const extensions = new Set(gone.map(({ extension }) => extension))
  return list.filter(({ extension }) => !extensions.has(extension))
}

/** Who is in the list already keeps their place. */
export function withPicks<Entry extends Picked>(list: readonly Entry[], added: readonly Entry[]): Entry[] {
  const picks = new Map(list.map((entry) => [entry.extension, entry]))
  for (const entry of added) if (!picks.has(entry.extension)) picks.set(entry.extension, entry)
  return [...picks.values()]
}
