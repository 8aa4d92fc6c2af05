// Puts what somebody has changed in a text into what somebody else has made of that text meanwhile.

/** Where the place of the change has gone, both texts stand below one another. */
export function carryOver(before: string, mine: string, theirs: string): string {
  // The change was saved after all, though the answer was lost or came to a page that had gone.
  if (mine === theirs) return theirs
  const shorter = Math.min(before.length, mine.length)
  let start = 0
  while (start < shorter && before[start] === mine[start]) start++
  let end = 0
  while (end < shorter - start && before.at(-end - 1) === mine.at(-end - 1)) end++

  const added = mine.slice(start, mine.length - end)
  const upToChange = before.slice(0, before.length - end)
  const fromChange = before.slice(start)
  if (upToChange && theirs.startsWith(upToChange))
    return before.slice(0, start) + added + theirs.slice(upToChange.length)
  if (fromChange && theirs.endsWith(fromChange))
    return theirs.slice(0, -fromChange.length) + added + before.slice(before.length - end)
  return `${theirs}\n${mine}`
}
