// How a meeting recurs, in words.
import { d, t, type MessageKey } from '#ui/foundation/internationalisation.ts'
import {
  EndOptionEnum,
  RepeatMonthlyOptionEnum,
  WEEKDAYS,
  type GeneralRecurringRule,
  type Weekday,
} from '#ui/meetings/records/recurrence.ts'

/** A Monday, as the rule's days begin with. */
const SOME_MONDAY = new Date(2024, 0, 1)

export const nameOfWeekday = (day: Weekday): string =>
  d(new Date(SOME_MONDAY).setDate(1 + WEEKDAYS.indexOf(day)), 'weekday')

const ORDINALS = new Map<number, MessageKey>([
  [1, 'ordinal-numbers.first'],
  [2, 'ordinal-numbers.second'],
  [3, 'ordinal-numbers.third'],
  [4, 'ordinal-numbers.fourth'],
  [-1, 'ordinal-numbers.last'],
])

/** For a word of the sentence that stands alone. */
export const asTitle = (word: string): string => word.replace(/^./u, (letter) => letter.toLocaleUpperCase())

/** Which one of the month: 1 to 4, or -1 for the last. */
export const ordinals = (): { value: number; label: string }[] =>
  [...ORDINALS].map(([value, key]) => ({ value, label: asTitle(t(key)) }))

const UNITS = {
  DAILY: ['meeting.every-day', 'time.day'],
  WEEKLY: ['meeting.every-week', 'time.week'],
  MONTHLY: ['meeting.every-month', 'time.month'],
} as const

function daysOf({ frequency, weeklyRecurrenceRule, monthlyRecurrenceRule }: GeneralRecurringRule): string {
  const { byWeekday } = weeklyRecurrenceRule
  if (frequency === 'WEEKLY') return byWeekday.map(nameOfWeekday).join(', ')
  if (frequency === 'DAILY') return ''
  const { option, byDayInMonth, byWeekday: nth } = monthlyRecurrenceRule
  if (option === RepeatMonthlyOptionEnum.DAILY) return `${t('time.day', 1)} ${byDayInMonth}`
  const ordinal = ORDINALS.get(nth.n)
  return `${ordinal ? t(ordinal) : ''} ${nameOfWeekday(nth.weekday)}`
}

function endOf({ option, until, count }: GeneralRecurringRule['endRule']): string {
  if (option === EndOptionEnum.AFTER) return `, ${occurrences(count)}`
  if (option === EndOptionEnum.NEVER) return ''
  return `, ${t('meeting.until')} ${d(new Date(`${until}T00:00`), 'short')}`
}

export const occurrences = (count: number): string => `${count} ${t('meeting.occurrences', count)}`

export function recurrenceLabel(rule: GeneralRecurringRule): string {
  const [every, unit] = UNITS[rule.frequency]
  const { interval } = rule
  const days = daysOf(rule)
  return [
    interval === 1 ? t(every) : `${t('meeting.every')} ${interval} ${t(unit, interval)}`,
    days && ` ${t('meeting.on')} ${days}`,
    endOf(rule.endRule),
  ].join('')
}
