// Times and rates for the log lines of the local store.

const toHundredths = (value: number): number => Math.round(value * 100) / 100

/** Milliseconds since an earlier `performance.now()`. */
export const msSince = (start: number): number => toHundredths(performance.now() - start)

export function startTimer(): { elapsedMs: () => number } {
  const start = performance.now()
  return { elapsedMs: () => msSince(start) }
}

/** How many there were each second. */
export function calculateRate(count: number, totalMs: number): number {
  return count === 0 || totalMs === 0 ? 0 : toHundredths((count / totalMs) * 1000)
}
