// Numbers as people read them.

const units = ['B', 'KB', 'MB', 'GB', 'TB']

/** A count of bytes in the largest unit that fits, with at most two decimals: 1152 is "1.13 KB". */
export function formatFileSize(size: number): string {
  // The unit is found by comparison and not by logarithms, whose last digit can be a unit off.
  let unit = 0
  while (unit < units.length - 1 && size >= 1024 ** (unit + 1)) unit++
  const value = Number((size / 1024 ** unit).toFixed(2))
  return `${value} ${units[unit] ?? ''}`
}

/** A count as a badge shows it. */
export function formatNotificationCount(count: number): number | string {
  return count > 99 ? '99+' : count
}
