// Rows that leave the view hand their elements to those that come: filling one anew costs a fraction of building it.

type RowKey = string | number

/**
 * Returns a function that takes the rows that are drawn, and gives each the key of its element. A row keeps it for as long as
 * it is drawn. The element of the row `focused` goes with that row, or the focus would pass to another row.
 */
export function recycler(): (rows: readonly RowKey[], focused?: RowKey) => Map<RowKey, number> {
  let elements = new Map<RowKey, number>()
  let made = 0
  return (rows, focused) => {
    // The free elements are given out in their order, so that none has to move after a leap in the list.
    const free = [...elements].filter(([row]) => row !== focused && !rows.includes(row))
    elements = new Map(rows.map((row) => [row, elements.get(row) ?? free.shift()?.[1] ?? made++]))
    return elements
  }
}
