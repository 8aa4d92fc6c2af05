// When something happened, as lists and messages say it. Days are the user's own, from local midnight.
import { d, t } from '#ui/foundation/internationalisation.ts'

const DAY_MS = 86_400_000

/** Counted on the calendar: a day with a change of clocks isn't 24 hours long. */
const dayNumber = (date: Date) => Date.UTC(date.getFullYear(), date.getMonth(), date.getDate()) / DAY_MS

const daysAgo = (date: Date) => dayNumber(new Date()) - dayNumber(date)

export const isSameDate = (a: Date, b: Date): boolean => dayNumber(a) === dayNumber(b)

/** Today is the time of day, unless the word is asked for. */
export function getFormattedDate(when: Date | number, showTodayLabel = false): string {
  const days = daysAgo(new Date(when))
  if (days === 0) return showTodayLabel ? t('time.today') : d(when, 'time')
  if (days === 1) return t('time.yesterday')
  return d(when, days < 7 ? 'weekday' : days < 360 ? 'shorter' : 'short')
}

/** "Yesterday, 9:41 AM", from nanoseconds since 1970. */
export function getFormattedDateTime(timestamp: number | bigint): string {
  const date = new Date(Number(timestamp) / 1e6)
  const isThisYear = date.getFullYear() === new Date().getFullYear()
  const day = [0, 1].includes(daysAgo(date))
    ? getFormattedDate(date, true)
    : d(date, isThisYear ? 'shorter' : 'short')
  return `${day}, ${d(date, 'time')}`
}
