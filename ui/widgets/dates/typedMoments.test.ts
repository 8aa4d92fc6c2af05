// How people write days and times in the languages of the program.
import { expect, onTestFinished, test, vi } from 'vitest'
import { datetimeFormats } from '#ui/foundation/time/dateFormats.ts'
import { readDay, readTime, writeDay, writeTime } from '#ui/widgets/dates/typedMoments.ts'

test.each([
  {
    time: '14:15',
    texts: ['14:15', '1415', '14.15', '14,15', '14 15', '14:15 Uhr', '14 Uhr 15', '14.15 uur'],
  },
  {
    time: '14:15',
    texts: ['2:15pm', '02:15 PM', '2.15 p. m.', '215pm', '2 15 p', '14:15 pm', '14h15', '14 h 15 min'],
  },
  { time: '21:00', texts: ['9pm', '9 PM', '21', '21h', '21 Uhr', '2100'] },
  { time: '09:05', texts: ['9:05', '905', '0905', '09:05 am'] },
  { time: '00:00', texts: ['12am', '0', '00:00 AM'] },
  { time: '12:00', texts: ['12pm', '12'] },
  {
    time: '',
    texts: ['25:00', '24', '9:60', '9:5', '14:15 am', '0 pm', '14-15', '-9', '12345', 'noon', '9x'],
  },
])('a time of $time', ({ time, texts }) => {
  const read = (text: string) => {
    const clock = readTime(text)
    return clock ? writeTime(clock, 'de-CH') : ''
  }
  expect(texts.map((text) => [text, read(text)])).toEqual(texts.map((text) => [text, time]))
})

const read = (text: string, language: string, first?: Date) => {
  const day = readDay(text, language, first)
  return day ? writeDay(day, 'en') : ''
}

test.each([
  {
    language: 'en',
    texts: [
      '3/14/2031',
      '3/14/31',
      '03-14-2031',
      '3.14.2031',
      '03142031',
      '14 Mar 2031',
      'Mar. 14, 2031',
      'March 14th, 2031',
      'mar 14 31',
    ],
    not: [
      '14/3/2031',
      '2/30/2031',
      '3/14/231',
      '3/14/20311',
      'March 2031',
      '14',
      'Mai 14 2031',
      'J 14 2031',
      '3+14',
    ],
  },
  {
    language: 'de-CH',
    texts: [
      '14.3.2031',
      '14.03.31',
      '14. 3. 2031',
      '14. März 2031',
      '14. Mär. 31',
      '14 mar 2031',
      '14/3/2031',
      '14-3-2031',
      '14 3 2031',
      '140331',
    ],
    not: [
      '3.14.2031',
      '31.2.2031',
      '14.3.1031',
      '14. Foo 2031',
      '14.3.2031 12:00',
      '14. Ju 2031',
      '1.4.3.2031',
    ],
  },
  { language: 'es', texts: ['14 de marzo de 2031', '14/3/31'], not: ['14 de ma 2031'] },
  { language: 'bs', texts: ['14. marta 2031.', '14. mart 2031'], not: ['14. ma 2031'] },
  { language: 'fr', texts: ['14 mars 2031'], not: ['14 jui 2031'] },
])('days in $language', ({ language, texts, not }) => {
  for (const text of [...texts, '2031-03-14', '20310314'])
    expect([text, read(text, language)]).toEqual([text, 'Mar 14, 2031'])
  for (const text of not) expect([text, read(text, language)]).toEqual([text, ''])
})

test('a day without a year is the next one where only days to come are asked for', () => {
  vi.useFakeTimers({ now: new Date(2031, 5, 1) })
  onTestFinished(() => void vi.useRealTimers())
  const today = new Date(2031, 5, 1)
  expect(['14.3.', '1.6.', '14.7'].map((text) => read(text, 'de-CH', today))).toEqual([
    'Mar 14, 2032',
    'Jun 01, 2031',
    'Jul 14, 2031',
  ])
  expect([read('3/14', 'en'), read('14.3.85', 'de-CH')]).toEqual(['Mar 14, 2031', 'Mar 14, 1985'])
})

test.each(Object.entries(datetimeFormats))(
  '%s reads what the program writes in it',
  (language, { short }) => {
    for (let month = 0; month < 12; month++) {
      const day = new Date(2031, month, 14)
      const texts = [writeDay(day, language), day.toLocaleDateString(language, short)]
      for (const text of texts) expect([text, readDay(text, language)]).toEqual([text, day])
    }
    const clock = { hours: 14, minutes: 15, seconds: 0 }
    expect(readTime(writeTime(clock, language))).toEqual(clock)
  },
)
