// How rules read, and what the server gets for them.
import '#ui/testing/page.ts'
import { expect, test } from 'vitest'
import {
  EndOptionEnum,
  newRecurrence,
  recurrenceRule,
  type GeneralRecurringRule,
} from '#ui/meetings/records/recurrence.ts'
import { recurrenceLabel } from '#ui/meetings/schedule/recurrenceLabel.ts'

const base = newRecurrence()
const monthly = { ...base, frequency: 'MONTHLY' } as const
const nth = { option: 1, byDayInMonth: 7, byWeekday: { weekday: 'TH', n: -1 } } as const

test.each<[Partial<GeneralRecurringRule>, label: string, rule: string]>([
  [{}, 'Every day', 'FREQ=DAILY;INTERVAL=1'],
  [
    { interval: 3, endRule: { ...base.endRule, option: EndOptionEnum.AFTER, count: 5 } },
    'Every 3 days, 5 occurrences',
    'FREQ=DAILY;INTERVAL=3;COUNT=5',
  ],
  [{ frequency: 'WEEKLY' }, 'Every week', 'FREQ=WEEKLY;INTERVAL=1'],
  [
    {
      frequency: 'WEEKLY',
      interval: 2,
      weeklyRecurrenceRule: { byWeekday: ['WE', 'MO'] },
      endRule: { ...base.endRule, option: EndOptionEnum.BY, until: '2031-04-02' },
    },
    'Every 2 weeks on Wed, Mon, until Apr 2, 2031',
    'FREQ=WEEKLY;INTERVAL=2;BYDAY=WE,MO',
  ],
  [monthly, 'Every month on day 1', 'FREQ=MONTHLY;INTERVAL=1;BYMONTHDAY=1'],
  [
    { ...monthly, monthlyRecurrenceRule: nth },
    'Every month on last Thu',
    'FREQ=MONTHLY;INTERVAL=1;BYDAY=-1TH',
  ],
])('%o is "%s"', (changes, label, rule) => {
  const recurrence = { ...base, ...changes }
  expect([recurrenceLabel(recurrence), recurrenceRule(recurrence)]).toEqual([label, rule])
})
