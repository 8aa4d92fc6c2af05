// The saved language at the start of a page, its fallbacks, and whether the catalogues fit the English one.
import '#ui/testing/page.ts'
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, test } from 'vitest'
import { chooseLanguage, showLanguage, t } from '#ui/foundation/internationalisation.ts'
import { getValidLocale } from '#ui/foundation/languages.ts'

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
  await showLanguage('en-GB')
  expect(t('common.cancel')).toBe('Cancel')
})

const folder = join(import.meta.dirname, '../../locales')

function texts(file: string): Map<string, string> {
  const flatten = (value: unknown, path: string): [string, string][] =>
    typeof value === 'string'
      ? [[path, value]]
      : Object.entries(value as object).flatMap(([name, inner]) =>
          flatten(inner, path ? `${path}.${name}` : name),
        )
  return new Map(flatten(JSON.parse(readFileSync(join(folder, file), 'utf8')), ''))
}
const placeholders = (text = '') => [...new Set(text.match(/\{\w+\}/g))].sort()

test.each(readdirSync(folder))('%s has no key and no placeholder that the English texts lack', (file) => {
  const english = texts('en.json')
  const strange = [...texts(file)].filter(
    ([key, text]) =>
      !english.has(key) ||
      text.includes('@') ||
      placeholders(text).some((name) => !placeholders(english.get(key)).includes(name)),
  )
  expect(strange).toEqual([])
})
