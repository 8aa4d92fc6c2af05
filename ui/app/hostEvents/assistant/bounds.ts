// The range of dates that an assistant asks for.

const DAY_START = 'T00:00:00Z'
const DAY_END = 'T23:59:59Z'

/** An instant as it stands; a date alone is a day in UTC. Undefined for anything else. */
function read(text: unknown, ofDay: string): number | undefined {
  if (typeof text !== 'string' || !text) return undefined
  const time = Date.parse(text.includes('T') ? text : text + ofDay)
  return Number.isNaN(time) ? undefined : time
}

/** Whether a time, in milliseconds, lies in the range. */
export function withinDates({ from_date, to_date }: Record<string, unknown>): (time: number) => boolean {
  const from = read(from_date, DAY_START) ?? -Infinity
  const to = read(to_date, DAY_END) ?? Infinity
  return (time) => time >= from && time <= to
}

export const countOf = (count: number, thing: string): string =>
  `Total: ${count} ${thing}${count === 1 ? '' : 's'}`
