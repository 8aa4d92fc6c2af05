// The saved language at the start of a page, its fallbacks, and how each language writes forms, dates and names.
import '#ui/testing/page.ts'
import { beforeEach, expect, test, vi } from 'vitest'
import { computed } from 'vue'
import {
  chooseLanguage,
  d,
  followSavedLanguage,
  getLanguages,
  showLanguage,
  t,
} from '#ui/foundation/internationalisation.ts'
import { createAppCollator, getValidLocale } from '#ui/foundation/texts/languages.ts'

beforeEach(() => localStorage.clear())

test.each([
  [null, 'en', null],
  ['de-CH', 'de-CH', 'de-CH'],
  ['de_CH', 'de-CH', 'de-CH'],
  ['en-us', 'en', 'en'],
  ['DE-CH', 'en', 'en'],
])('a saved language %j starts the page in %j and leaves %j', (saved, locale, left) => {
  if (saved) localStorage.setItem('settings-lang', saved)
  expect(getValidLocale(['en', 'de-CH'])).toBe(locale)
  expect(localStorage.getItem('settings-lang')).toBe(left)
})

test('the last of two quick choices wins, whichever arrives first', async () => {
  await Promise.all([chooseLanguage('de-CH'), chooseLanguage('it')])
  expect(t('common.cancel')).toBe('Annulla')
  expect(localStorage.getItem('settings-lang')).toBe('it')
  await showLanguage('it-CH')
  expect(t('common.cancel')).toBe('Annulla')
  await showLanguage('en-GB')
  expect(t('common.cancel')).toBe('Cancel')
})

test('an open window follows the language that another one saves', async () => {
  followSavedLanguage()
  localStorage.setItem('settings-lang', 'nl')
  dispatchEvent(Object.assign(new Event('storage'), { key: 'settings-lang' }))
  await vi.waitFor(() => expect(t('common.cancel')).toBe('Annuleren'))
})

test('a time is written anew when its user has travelled', async () => {
  await showLanguage('en')
  const time = Date.UTC(2026, 2, 7, 14)
  const isShown = computed(() => d(time, 'time'))
  const travel = (timeZone: string) => {
    const options = new Intl.DateTimeFormat().resolvedOptions()
    vi.spyOn(Intl.DateTimeFormat.prototype, 'resolvedOptions').mockReturnValueOnce({ ...options, timeZone })
    dispatchEvent(new Event('focus'))
    return isShown.value
  }
  expect([travel('Asia/Tokyo'), travel('Europe/London')]).toEqual(['11:00 PM', '2:00 PM'])
  // A computer that doesn't know its time zone gives this name.
  expect(travel('Etc/Unknown')).toBe(new Date(time).toLocaleTimeString('en', { timeStyle: 'short' }))
})

test('dates and times are written as each language writes them', async () => {
  const time = new Date(2026, 2, 7, 9, 5)
  const written: Record<string, string[]> = {}
  for (const code of ['en', 'en-GB', 'de-CH', 'bs']) {
    await showLanguage(code)
    written[code] = [d(time, 'time'), d(time, 'short')]
  }
  expect(written).toEqual({
    en: ['9:05 AM', 'Mar 7, 2026'],
    'en-GB': ['09:05', '7 Mar 2026'],
    'de-CH': ['09:05', '07.03.2026'],
    bs: ['09:05', '07.03.2026.'],
  })
  await showLanguage('en')
})

test('beside a number Bosnian has three forms, and one more for none', async () => {
  await showLanguage('bs')
  const texts = [0, 1, 3, 5, 21].map((count) => [
    t('crm.matches-found', count),
    t('chat.code-show-more', count),
  ])
  expect(texts).toEqual([
    ['Nema podudaranja', 'Prikaži još 0 redova'],
    ['1 podudaranje', 'Prikaži još 1 red'],
    ['3 podudaranja', 'Prikaži još 3 reda'],
    ['5 podudaranja', 'Prikaži još 5 redova'],
    ['21 podudaranje', 'Prikaži još 21 red'],
  ])
  await showLanguage('en')
})

test('a chooser lists the languages by their own names, and names sort by accents but not by capitals', () => {
  expect(getLanguages()).toEqual([
    'ca',
    'de-CH',
    'en',
    'en-GB',
    'es',
    'fr',
    'it',
    'it-CH',
    'nl',
    'pt',
    'pt-BR',
  ])
  const collator = createAppCollator()
  expect(createAppCollator()).toBe(collator)
  expect(collator.compare('nora', 'Nora')).toBe(0)
  expect(collator.compare('zoe', 'zoë')).not.toBe(0)
})
