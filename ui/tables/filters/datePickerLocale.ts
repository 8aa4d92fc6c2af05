// What the date picker says in a language, on the screen and to screen readers, and the first day of its week.
import type { AriaLabelsConfig } from '@vuepic/vue-datepicker'
import { bs, ca, de, enGB, enUS, es, fr, it, itCH, nl, pt, ptBR, type Locale } from 'date-fns/locale'
import { d, t } from '#ui/foundation/internationalisation.ts'
import { localeOfFormats } from '#ui/foundation/texts/languages.ts'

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

/**
 * What screen readers say of the picker's parts. Without it they read English in every language.
 * @param title what is picked
 */
export function getDatePickerLabels(language: string, title: string): Partial<AriaLabelsConfig> {
  const locale = localeOfFormats(language)
  const names = new Intl.DisplayNames(locale, { type: 'dateTimeField' })
  const nameOf = (field: string) => names.of(field) ?? title
  /** As "+1 month". */
  const step = (count: number, unit: string) =>
    new Intl.NumberFormat(locale, {
      style: 'unit',
      unit,
      unitDisplay: 'long',
      signDisplay: 'always',
    }).format(count)
  const unitOf = (field: string) => field.replace(/s$/, '')
  return {
    menu: title,
    timePicker: title,
    toggleOverlay: t('common.close'),
    prevMonth: step(-1, 'month'),
    nextMonth: step(1, 'month'),
    prevYear: step(-1, 'year'),
    nextYear: step(1, 'year'),
    openMonthsOverlay: nameOf('month'),
    openYearsOverlay: nameOf('year'),
    monthPicker: () => nameOf('month'),
    yearPicker: () => nameOf('year'),
    day: ({ value }) => d(value, 'short'),
    incrementValue: (field) => step(1, unitOf(field)),
    decrementValue: (field) => step(-1, unitOf(field)),
    openTpOverlay: (field) => nameOf(unitOf(field)),
    timeOverlay: (field) => nameOf(unitOf(field)),
    amPmButton: nameOf('dayPeriod'),
  }
}
