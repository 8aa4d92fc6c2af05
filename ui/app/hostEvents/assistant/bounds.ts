// The range of dates that an assistant asks for.

/** Reads one end of the range, of which the host has made an instant. An end that isn't given bounds nothing. */
const read = (instant: unknown) => (typeof instant === 'string' ? Date.parse(instant) : NaN)

/** Whether a time, in milliseconds, lies in the range. */
export function withinDates({ from_date, to_date }: Record<string, unknown>): (time: number) => boolean {
  const [from, to] = [read(from_date), read(to_date)]
  return (time) => !(time < from) && !(time > to)
}

export const countOf = (count: number, thing: string): string =>
  `Total: ${count} ${thing}${count === 1 ? '' : 's'}`
