// Days and times of day as people type them in the language of the page, and as their fields show them.
import { format, isValid, parse, set } from 'date-fns'
import { usesTwelveHourFormat, type ClockTime } from '#ui/foundation/time/clockTime.ts'

const TIME = /^(\d{1,2}?)\s*(?:[:.,h]|uhr|uur)?\s*(\d\d)?\s*(?:h|min|uhr|uur)?\.?(?:\s*([ap])\.?\s*m?\.?)?$/

/** Reads a time of day; undefined for what is none. Without "pm" the hours are those of the whole day. */
export function readTime(text: string): ClockTime | undefined {
  const [, typed, minutes = '0', half] = TIME.exec(text.trim().toLowerCase()) ?? []
  const hours = Number(typed)
  const isOdd = half === 'a' ? hours > 12 : half === 'p' && hours === 0
  if (!typed || hours > 23 || Number(minutes) > 59 || isOdd) return undefined
  const ofDay = half ? (hours % 12) + (half === 'p' ? 12 : 0) : hours
  return { hours: ofDay, minutes: Number(minutes), seconds: 0 }
}

export const writeTime = ({ hours, minutes }: ClockTime, language: string): string =>
  format(set(0, { hours, minutes }), usesTwelveHourFormat(language) ? 'hh:mm a' : 'HH:mm')

/** Whether nobody can mean that year: a digit is missing, or there is one too many. */
const isFarOff = (year: number) => year < 1900 || year > 2100
/** Words and endings that mean nothing in a date, as in "14 de marzo de 2031" and "March 14th". */
const PARTICLES = new Set(['de', 'del', 'd', 'of', 'st', 'nd', 'rd', 'th', 'er'])

const withoutAccents = (text: string) => text.normalize('NFD').replaceAll(/\p{M}/gu, '').toLowerCase()
const nameOfMonth = (day: Date, language: string, month: 'short' | 'long') =>
  day.toLocaleDateString(language, { month })

/** In a date Bosnian inflects the months: "mart" and "septembar" become "14. marta" and "14. septembra". */
const stemOf = (month: string, language: string) =>
  language === 'bs' ? month.replace(/a?ra?$|a$/, '') : month

/**
 * The number of the month with that name, from 1 to 12. Its first letters will do, unless another month begins with
 * them, too.
 */
function monthNamed(word: string, language: string): string | undefined {
  const stem = stemOf(word, language)
  const [month, ...others] = Array.from({ length: 12 }, (_, at) => new Date(2000, at)).filter(
    (one) =>
      withoutAccents(nameOfMonth(one, language, 'short')).replace('.', '') === word ||
      (stem.length > 2 && withoutAccents(nameOfMonth(one, language, 'long')).startsWith(stem)),
  )
  return month && others.length === 0 ? format(month, 'M') : undefined
}

const orderIn = (language: string): string[] =>
  new Intl.DateTimeFormat(language)
    .formatToParts()
    .map(({ type }) => type)
    .filter((type) => type !== 'literal')

/** Cuts a date that was typed without marks between its parts, such as "14032031" or "20310314". */
function partsOf(digits: string): string[] {
  const isYearFirst = digits.length === 8 && isFarOff(Number(digits.slice(4)))
  const parts = isYearFirst ? /^(\d{4})(\d\d)(\d\d)$/ : /^(\d\d)(\d\d)(\d\d(?:\d\d)?)$/
  return parts.exec(digits)?.slice(1) ?? [digits]
}

/** Reads a day; undefined for what is none. One without a year is the next from `first` on, or else this year's. */
export function readDay(text: string, language: string, first?: Date): Date | undefined {
  const plain = withoutAccents(text)
  const [word, ...otherWords] = (plain.match(/\p{L}+/gu) ?? []).filter((one) => !PARTICLES.has(one))
  const named = word && monthNamed(word, language)
  if (/[^\p{L}\d\s.,/'’-]/u.test(plain) || otherWords.length > 0 || (word && !named)) return undefined

  const numbers = plain.match(/\d+/g) ?? []
  const [digits = ''] = numbers
  const typed = numbers.length === 1 && !named ? partsOf(digits) : numbers
  const order = typed[0]?.length === 4 ? ['year', 'month', 'day'] : orderIn(language)
  const open = order.filter((part) => part !== 'month' || !named)
  const parts: Partial<Record<string, string>> = Object.fromEntries(open.map((part, at) => [part, typed[at]]))
  const { day, month = named, year = format(new Date(), 'yyyy') } = parts
  if (!day || !month || typed.length > open.length || !/^(\d\d){1,2}$/.test(year)) return undefined

  const read = parse(`${day} ${month} ${year}`, year.length === 2 ? 'd M yy' : 'd M yyyy', new Date())
  if (!isValid(read) || isFarOff(read.getFullYear())) return undefined
  return first && read < first && !parts.year ? set(read, { year: read.getFullYear() + 1 }) : read
}

export const writeDay = (day: Date, language: string): string =>
  day.toLocaleDateString(language, { year: 'numeric', month: 'short', day: '2-digit' })
