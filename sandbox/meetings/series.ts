// The occurrences of a series. Rules are read on the organizer's clock, so that a meeting at nine stays at nine when the
// clocks change.
import { TZDate } from '@date-fns/tz'
import rrule from 'rrule'
import { readTime, writeTime } from './times.ts'

/** The most occurrences of a series: enough for a daily meeting of half a year. */
const MOST = 130

interface Rule {
  recurrence: string
  /** The first start, as the organizer's clock has it. */
  date_time: string
  date_time_location: string
  utc_end_date_time?: string | undefined
}

/** The starts of a series' occurrences, written as "2026-03-05 14:30:00" in UTC. */
export function occurrencesOf({
  recurrence,
  date_time,
  date_time_location,
  utc_end_date_time,
}: Rule): string[] {
  const end = utc_end_date_time ? readTime(utc_end_date_time) : Infinity
  const options = { ...rrule.RRule.parseString(recurrence), dtstart: new Date(readTime(date_time)) }
  const starts: string[] = []
  for (const wall of new rrule.RRule(options).all((_, count) => count < MOST)) {
    const fields = [wall.getUTCFullYear(), wall.getUTCMonth(), wall.getUTCDate()] as const
    const start = new TZDate(...fields, wall.getUTCHours(), wall.getUTCMinutes(), 0, date_time_location)
    if (start.getTime() > end) break
    starts.push(writeTime(start.getTime()))
  }
  return starts
}
