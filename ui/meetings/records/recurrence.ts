// How a meeting recurs: the choices of the form, and the rule that the server gets for them. `addDays` is imported by
// itself: with the whole library the guests' page would start with all that others use of it.
import { addDays } from 'date-fns/addDays'

/** The weekdays by their names in the rule, from Monday on. */
export const WEEKDAYS = ['MO', 'TU', 'WE', 'TH', 'FR', 'SA', 'SU'] as const
export type Weekday = (typeof WEEKDAYS)[number]

export type Frequency = 'DAILY' | 'WEEKLY' | 'MONTHLY'

export const EndOptionEnum = { BY: 0, AFTER: 1, NEVER: 2 } as const
export type EndOptionEnum = (typeof EndOptionEnum)[keyof typeof EndOptionEnum]

export const RepeatMonthlyOptionEnum = { DAILY: 0, WEEKLY: 1 } as const
export type RepeatMonthlyOptionEnum = (typeof RepeatMonthlyOptionEnum)[keyof typeof RepeatMonthlyOptionEnum]

/**
 * What the form for a series holds. What was chosen for another frequency or end is kept for when the user goes back to
 * it.
 */
export interface GeneralRecurringRule {
  interval: number
  frequency: Frequency
  endRule: {
    option: EndOptionEnum
    /** The last day, as "2026-03-05". */
    until: string
    count: number
  }
  weeklyRecurrenceRule: { byWeekday: Weekday[] }
  monthlyRecurrenceRule: {
    option: RepeatMonthlyOptionEnum
    byDayInMonth: number
    /** Which of these weekdays in the month: 1 to 4, or -1 for the last. */
    byWeekday: { weekday: Weekday; n: number }
  }
}

const inTwoDigits = (parts: readonly number[]) => parts.map((part) => String(part).padStart(2, '0'))

/** Gives the date in the user's calendar, as "2026-03-05". */
export const toDateText = (date: Date): string =>
  inTwoDigits([date.getFullYear(), date.getMonth() + 1, date.getDate()]).join('-')

/** The time of day as the user's clock has it: "09:30", or "09:30:15" with its seconds. */
export const toTimeText = (...parts: number[]): string => inTwoDigits(parts).join(':')

export const newRecurrence = (start = new Date()): GeneralRecurringRule => ({
  interval: 1,
  frequency: 'DAILY',
  endRule: { option: EndOptionEnum.NEVER, until: toDateText(addDays(start, 7)), count: 1 },
  weeklyRecurrenceRule: { byWeekday: [] },
  monthlyRecurrenceRule: {
    option: RepeatMonthlyOptionEnum.DAILY,
    byDayInMonth: 1,
    byWeekday: { weekday: 'SU', n: 1 },
  },
})

function days({ frequency, weeklyRecurrenceRule, monthlyRecurrenceRule }: GeneralRecurringRule): string[] {
  const { byWeekday } = weeklyRecurrenceRule
  if (frequency === 'WEEKLY') return byWeekday.length ? [`BYDAY=${byWeekday.join(',')}`] : []
  if (frequency === 'DAILY') return []
  const { option, byDayInMonth, byWeekday: nth } = monthlyRecurrenceRule
  return option === RepeatMonthlyOptionEnum.DAILY
    ? [`BYMONTHDAY=${byDayInMonth}`]
    : [`BYDAY=${nth.n}${nth.weekday}`]
}

/** Writes the rule as in RFC 5545. An end by date isn't in it, since it travels in a field of its own. */
export function recurrenceRule(rule: GeneralRecurringRule): string {
  const { option, count } = rule.endRule
  return [
    `FREQ=${rule.frequency}`,
    `INTERVAL=${rule.interval}`,
    ...(option === EndOptionEnum.AFTER ? [`COUNT=${count}`] : []),
    ...days(rule),
  ].join(';')
}
