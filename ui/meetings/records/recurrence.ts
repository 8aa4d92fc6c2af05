// How a meeting recurs: the choices of the form, and the rule that the server gets for them.
// By itself: with the whole library the page of a meeting's guests would start with all that others use of it.
import { addDays } from 'date-fns/addDays'

/** As the rule names them, from Monday on. */
export const WEEKDAYS = ['MO', 'TU', 'WE', 'TH', 'FR', 'SA', 'SU'] as const
export type Weekday = (typeof WEEKDAYS)[number]

export type Frequency = 'DAILY' | 'WEEKLY' | 'MONTHLY'

export const EndOptionEnum = { BY: 0, AFTER: 1, NEVER: 2 } as const
export type EndOptionEnum = (typeof EndOptionEnum)[keyof typeof EndOptionEnum]

export const RepeatMonthlyOptionEnum = { DAILY: 0, WEEKLY: 1 } as const
export type RepeatMonthlyOptionEnum = (typeof RepeatMonthlyOptionEnum)[keyof typeof RepeatMonthlyOptionEnum]

/** What was chosen for another frequency or end stays, for when the user goes back to it. */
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
    /** Which one of the month: 1 to 4, or -1 for the last. */
    byWeekday: { weekday: Weekday; n: number }
  }
}

const inTwoDigits = (parts: readonly number[]) => parts.map((part) => String(part).padStart(2, '0'))

/** The date as the user's calendar has it. */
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

/** As RFC 5545 has it. The end by a date travels beside it. */
export function recurrenceRule(rule: GeneralRecurringRule): string {
  const { option, count } = rule.endRule
  return [
    `FREQ=${rule.frequency}`,
    `INTERVAL=${rule.interval}`,
    ...(option === EndOptionEnum.AFTER ? [`COUNT=${count}`] : []),
    ...days(rule),
  ].join(';')
}
