// How a meeting recurs, in words.
import { d, i18n, t, type MessageKey } from '#ui/foundation/internationalisation.ts'
import {
  EndOptionEnum,
  RepeatMonthlyOptionEnum,
  WEEKDAYS,
  type GeneralRecurringRule,
  type Weekday,
} from '#ui/meetings/records/recurrence.ts'

/** Any Monday, since the rule's weekdays begin with it. */
const SOME_MONDAY = new Date(2024, 0, 1)

export const nameOfWeekday = (day: Weekday): string =>
  d(new Date(SOME_MONDAY).setDate(1 + WEEKDAYS.indexOf(day)), 'weekday')

const ORDINALS = [
  { value: 1, masculine: 'ordinal-numbers.first', feminine: 'ordinal-numbers.feminine-first' },
  { value: 2, masculine: 'ordinal-numbers.second', feminine: 'ordinal-numbers.feminine-second' },
  { value: 3, masculine: 'ordinal-numbers.third', feminine: 'ordinal-numbers.feminine-third' },
  { value: 4, masculine: 'ordinal-numbers.fourth', feminine: 'ordinal-numbers.feminine-fourth' },
  { value: -1, masculine: 'ordinal-numbers.last', feminine: 'ordinal-numbers.feminine-last' },
] as const satisfies { value: number; masculine: MessageKey; feminine: MessageKey }[]

/**
 * The weekdays that are feminine, by language. In languages that aren't here all weekdays have one gender, or the ordinals
 * have none.
 */
const FEMININE_WEEKDAYS: Readonly<Record<string, readonly Weekday[]>> = {
  it: ['SU'],
  pt: ['MO', 'TU', 'WE', 'TH', 'FR'],
  bs: ['WE', 'SA', 'SU'],
}

/** Capitalises a word of the sentence that stands alone. */
export const asTitle = (word: string): string => word.replace(/^./u, (letter) => letter.toLocaleUpperCase())

/**
 * Gives the choices for which of these weekdays in the month is meant, in the weekday's gender: 1 to 4, or -1 for the
 * last.
 */
export function ordinals(weekday: Weekday): { value: number; label: string }[] {
  const [language = ''] = i18n.locale.value.split('-')
  const gender = FEMININE_WEEKDAYS[language]?.includes(weekday) ? 'feminine' : 'masculine'
  return ORDINALS.map((ordinal) => ({ value: ordinal.value, label: t(ordinal[gender]) }))
}

const UNITS = {
  DAILY: ['meeting.every-day', 'meeting.every-n-days'],
  WEEKLY: ['meeting.every-week', 'meeting.every-n-weeks'],
  MONTHLY: ['meeting.every-month', 'meeting.every-n-months'],
} as const

function withDays(
  every: string,
  { frequency, weeklyRecurrenceRule, monthlyRecurrenceRule }: GeneralRecurringRule,
): string {
  if (frequency === 'DAILY') return every
  if (frequency === 'WEEKLY') {
    const days = weeklyRecurrenceRule.byWeekday.map(nameOfWeekday).join(', ')
    return days ? t('meeting.recurs-on-weekdays', { every, days }) : every
  }
  const { option, byDayInMonth: day, byWeekday } = monthlyRecurrenceRule
  if (option === RepeatMonthlyOptionEnum.DAILY) return t('meeting.recurs-on-day', { every, day })
  const { n, weekday } = byWeekday
  const nth = ordinals(weekday).find(({ value }) => value === n)?.label ?? ''
  return t('meeting.recurs-on-nth-weekday', { every, nth, day: nameOfWeekday(weekday) })
}

function endOf({ option, until, count }: GeneralRecurringRule['endRule']): string {
  if (option === EndOptionEnum.AFTER) return `, ${t('meeting.occurrences', count)}`
  if (option === EndOptionEnum.NEVER) return ''
  return `, ${t('meeting.until-date', { date: d(new Date(`${until}T00:00`), 'short') })}`
}

export function recurrenceLabel(rule: GeneralRecurringRule): string {
  const [everyOne, everyFew] = UNITS[rule.frequency]
  const { interval: n } = rule
  return withDays(n === 1 ? t(everyOne) : t(everyFew, { n }), rule) + endOf(rule.endRule)
}
