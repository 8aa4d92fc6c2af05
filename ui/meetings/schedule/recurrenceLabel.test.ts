// How rules for recurring meetings read in words, and what the server gets for them.
import '#ui/testing/page.ts'
import { expect, test } from 'vitest'
import { showLanguage } from '#ui/foundation/internationalisation.ts'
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
    'Every month on the last Thu',
    'FREQ=MONTHLY;INTERVAL=1;BYDAY=-1TH',
  ],
])('%o is "%s"', (changes, label, rule) => {
  const recurrence = { ...base, ...changes }
  expect([recurrenceLabel(recurrence), recurrenceRule(recurrence)]).toEqual([label, rule])
})

test.each([
  ['de-CH', 'Alle 2 Monate am ersten So'],
  ['it', 'Ogni 2 mesi: prima dom'],
  ['fr', 'Tous les 2 mois, le premier dim.'],
  ['pt', 'A cada 2 meses: primeiro dom.'],
  ['bs', 'U razmaku od 2 mj.: 1. ned'],
])('in %s the number and the weekday agree: %s', async (language, label) => {
  await showLanguage(language)
  const monthlyRecurrenceRule = { ...nth, byWeekday: { weekday: 'SU', n: 1 } } as const
  expect(recurrenceLabel({ ...monthly, interval: 2, monthlyRecurrenceRule })).toBe(label)
  await showLanguage('en')
})
