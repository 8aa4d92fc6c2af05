import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, test } from 'vitest'
import { changeLanguage, initializei18n, loadSupportedLanguages, t } from '#host/services/i18n.ts'

const folder = join(import.meta.dirname, '../../translations')

beforeEach(() => initializei18n('de-CH', folder))

test('a language begins only when it has a file of exactly that name', () => {
  expect(t('menu.file.quit')).toBe('Beenden')
  initializei18n('de', folder)
  expect(t('menu.file.quit')).toBe('Quit')
})

test('what a language lacks comes from its base language, then from English', () => {
  changeLanguage('it-CH')
  expect(t('menu.file.quit')).toBe('Esci')
  changeLanguage('bs')
  expect(t('menu.file.quit')).toBe('Quit')
  changeLanguage('../package')
  expect(t('menu.file.quit')).toBe('Quit')
})

test('values are filled in, escaped unless they go into plain text, and choose the plural', () => {
  const appName = "it's <b>"
  expect(t('menu.app.about', { appName })).toBe('Über it&#39;s &#60;b&#62;')
  expect(t('menu.app.about', { appName, escapeValue: false })).toBe("Über it's <b>")
  expect([1, 5].map((count) => t('presence.day', { count }))).toEqual(['1 Tag', '5 Tage'])
})

test('every language has the same texts with the same placeholders', () => {
  type Texts = Record<string, unknown>
  const list = (texts: Texts, path = ''): string[] =>
    Object.entries(texts).flatMap(([name, text]) =>
      typeof text === 'string'
        ? `${path}${name} ${(text.match(/\{\w+\}/g) ?? []).sort().join()}`
        : list(text as Texts, `${path}${name}.`),
    )
  const read = (code: string) =>
    list(JSON.parse(readFileSync(join(folder, `${code}.json`), 'utf8')) as Texts).sort()
  // These two only differ from their base where they have to.
  const whole = loadSupportedLanguages(folder).filter((code) => !['en-GB', 'it-CH'].includes(code))
  expect(whole).toHaveLength(9)
  for (const code of whole) expect(read(code), code).toEqual(read('en'))
})

test('without the folder there is English by name and no text', () => {
  expect(loadSupportedLanguages(join(folder, 'gone'))).toEqual([])
  initializei18n('it', join(folder, 'gone'))
  expect(t('menu.file.quit')).toBe('menu.file.quit')
})
