// What a benchmark measures: a ratio to something measured in the same run, so that it means the same on every machine.
// Every benchmark also asserts what the measured work gave: doing nothing is always fast.

export interface Figure {
  name: string
  /** The measured thing divided by what it is compared with, or a size or time of its own where `unit` says so. */
  value: number
  unit?: 'ms' | 'frames' | 'KB' | 'MB' | 'px' | '% of a core' | 'times'
  /** The most that `value` may be; absent where the figure only informs. */
  atMost?: number
}

/** The middle of several runs: one slow run doesn't count. */
export function median(values: number[]): number {
  const sorted = [...values].sort((a, b) => a - b)
  const middle = sorted[Math.floor(sorted.length / 2)]
  if (middle === undefined) throw new Error('Nothing was measured')
  return middle
}

export const percentile95 = (values: number[]): number =>
  values.toSorted((a, b) => a - b)[Math.floor(values.length * 0.95)] ?? NaN

/** Takes turns between the thing and what it is compared with, so that both see the same machine. */
export async function ratio(
  rounds: number,
  measured: () => Promise<number>,
  comparedWith: () => Promise<number>,
): Promise<number> {
  const pairs: [number, number][] = []
  for (let round = 0; round < rounds; round++) pairs.push([await measured(), await comparedWith()])
  return median(pairs.map(([value]) => value)) / median(pairs.map(([, base]) => base))
}
