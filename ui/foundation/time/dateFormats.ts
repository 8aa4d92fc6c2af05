// How dates and times look in each language, by the purpose that a screen names.

type Fields = Intl.DateTimeFormatOptions

export type DatePreset = 'shorter' | 'short' | 'medium' | 'time' | 'weekday' | 'long'

const monthName: Fields = { month: 'short', day: 'numeric' }
const monthNumber: Fields = { month: '2-digit', day: '2-digit' }
const fullMonthName: Fields = { month: 'long', day: 'numeric' }
const clock: Fields = { hour: '2-digit', minute: '2-digit' }

function formats(shorter: Fields, day: Fields, longDay: Fields, time: Fields, clockOfDay = time) {
  const medium: Fields = { year: 'numeric', ...longDay, ...time }
  return {
    shorter,
    short: { year: 'numeric', ...day },
    medium,
    time: { ...clockOfDay, hourCycle: 'h23' },
    weekday: { weekday: 'short' },
    long: { ...medium, timeZoneName: 'long' },
  } satisfies Record<DatePreset, Fields>
}

const withNames = formats(monthName, monthName, fullMonthName, clock)
const withSomeNames = formats(monthName, monthNumber, fullMonthName, clock)
const withNumbers = formats(monthNumber, monthNumber, monthNumber, clock)
const shortClock: Fields = { hour: 'numeric', minute: 'numeric' }

export const datetimeFormats = {
  en: {
    ...formats(monthName, monthName, fullMonthName, shortClock),
    time: { ...shortClock, hour12: true },
  },
  'en-GB': withNames,
  ca: withNames,
  es: withNames,
  fr: withNames,
  it: withNames,
  nl: withSomeNames,
  pt: withSomeNames,
  'pt-BR': withSomeNames,
  'de-CH': withNumbers,
  'it-CH': withNumbers,
  bs: formats(monthNumber, monthNumber, monthNumber, clock, shortClock),
}
