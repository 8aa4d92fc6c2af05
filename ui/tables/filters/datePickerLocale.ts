// What the date picker says in a language, on the screen and to screen readers, and the first day of its week.
import type { AriaLabelsConfig } from '@vuepic/vue-datepicker'
import { bs, ca, de, enGB, enUS, es, fr, it, itCH, nl, pt, ptBR, type Locale } from 'date-fns/locale'
import { d, t } from '#ui/foundation/internationalisation.ts'
import { nameOfUnit, stepOf } from '#ui/foundation/time/units.ts'

const locales: Partial<Record<string, Locale>> = {
  bs,
  ca,
  'de-CH': de,
  'en-GB': enGB,
  es,
  fr,
  it,
  'it-CH': itCH,
  nl,
  pt,
  'pt-BR': ptBR,
}

export const getDatePickerLocale = (language: string): Locale => locales[language] ?? enUS

const unitOf = (field: string) => field.replace(/s$/, '') as 'hour' | 'minute' | 'second'

/**
 * What screen readers say of the picker's parts. Without it they read English in every language.
 * @param title what is picked
 */
export const getDatePickerLabels = (title: string): Partial<AriaLabelsConfig> => ({
  menu: title,
  timePicker: title,
  toggleOverlay: t('common.close'),
  prevMonth: stepOf(-1, 'month'),
  nextMonth: stepOf(1, 'month'),
  prevYear: stepOf(-1, 'year'),
  nextYear: stepOf(1, 'year'),
  openMonthsOverlay: nameOfUnit('month'),
  openYearsOverlay: nameOfUnit('year'),
  monthPicker: () => nameOfUnit('month'),
  yearPicker: () => nameOfUnit('year'),
  day: ({ value }) => d(value, 'short'),
  incrementValue: (field) => stepOf(1, unitOf(field)),
  decrementValue: (field) => stepOf(-1, unitOf(field)),
  openTpOverlay: (field) => nameOfUnit(unitOf(field)),
  timeOverlay: (field) => nameOfUnit(unitOf(field)),
  amPmButton: nameOfUnit('dayPeriod'),
})
