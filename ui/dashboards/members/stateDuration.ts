// How long a member of ring groups has been in a state: "45s", "2m", "1h 2m", "1d 1h".

const MINUTE = 60
const HOUR = 60 * MINUTE
const DAY = 24 * HOUR
const MONTH = 30 * DAY

/** The units of a duration. The largest that fits counts, with the next smaller one beside it. */
const spans = [
  { unit: 'y', length: 365 * DAY, rest: { unit: 'mo', length: MONTH } },
  { unit: 'mo', length: MONTH, rest: { unit: 'd', length: DAY } },
  { unit: 'd', length: DAY, rest: { unit: 'h', length: HOUR } },
  { unit: 'h', length: HOUR, rest: { unit: 'm', length: MINUTE } },
  { unit: 'm', length: MINUTE, rest: { unit: 's', length: 1 } },
] as const

/**
 * Writes how long a state has lasted. Both moments are in seconds since the epoch. Empty where nobody knows since when,
 * and where clocks differ.
 * @param showSeconds shows the seconds also beside minutes
 */
export function formatStateDuration(since: number, now: number, showSeconds = false): string {
  const seconds = now - since
  if (!since || seconds < 0) return ''
  const span = spans.find(({ length }) => seconds >= length)
  if (!span) return `${seconds}s`
  const rest = Math.floor((seconds % span.length) / span.rest.length)
  const isRestShown = rest > 0 && (showSeconds || span.unit !== 'm')
  return `${Math.floor(seconds / span.length)}${span.unit}${isRestShown ? ` ${rest}${span.rest.unit}` : ''}`
}
