// How many tiles the grid has side by side, and which people are on its pages.

const MAX_PARTICIPANTS_IN_GRID = 11

const shapes = [
  { upTo: 1, rows: 1, columns: 1 },
  { upTo: 2, rows: 1, columns: 2 },
  { upTo: 4, rows: 2, columns: 2 },
  { upTo: 6, rows: 2, columns: 3 },
  { upTo: 9, rows: 3, columns: 3 },
]

export const gridShape = (tiles: number): { rows: number; columns: number } =>
  shapes.find(({ upTo }) => tiles <= upTo) ?? { rows: 3, columns: 4 }

/** The user is on each page, beside these of the others. The last page is filled from the one before. */
export function gridPage<Person>(others: readonly Person[], wanted: number) {
  const last = Math.max(0, Math.ceil(others.length / MAX_PARTICIPANTS_IN_GRID) - 1)
  const page = Math.min(wanted, last)
  const start = Math.max(
    0,
    Math.min(page * MAX_PARTICIPANTS_IN_GRID, others.length - MAX_PARTICIPANTS_IN_GRID),
  )
  return { page, last, people: others.slice(start, start + MAX_PARTICIPANTS_IN_GRID) }
}
