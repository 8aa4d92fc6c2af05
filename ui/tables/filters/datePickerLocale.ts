// The names of months and days, and the first day of the week, for the date picker.
import { bs, ca, de, enGB, enUS, es, fr, it, itCH, nl, pt, ptBR, type Locale } from 'date-fns/locale'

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
