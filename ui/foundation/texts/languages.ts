// The languages of the pages: their names, the saved choice, how each writes dates and sorts names.
import { SettingsStorageService } from '#ui/foundation/settingsStorageService.ts'

export const DEFAULT_LOCALE = 'en'

/** Languages by their own names. */
const languageNames: Readonly<Record<string, string>> = {
  bs: 'Bosanski (Bosna i Hercegovina)',
  ca: 'Català',
  'de-CH': 'Deutsch (Schweiz)',
  en: 'English',
  'en-GB': 'English (UK)',
  es: 'Español',
  fr: 'Français',
  it: 'Italiano',
  'it-CH': 'Italiano (Svizzera)',
  nl: 'Nederlands',
  pt: 'Português',
  'pt-BR': 'Português (Brasil)',
}

/** Other programs write codes with an underscore; those are found too. */
export function getLanguageFullName(code: string): string {
  return languageNames[code] ?? languageNames[code.replace('_', '-')] ?? 'Unknown'
}

/** What earlier versions saved. */
const LEGACY_LOCALE_MIGRATIONS: Readonly<Record<string, string>> = {
  'en-us': 'en',
  'en-gb': 'en-GB',
  'pt-br': 'pt-BR',
  'bs-ba': 'bs',
  'it-it': 'it',
  en_GB: 'en-GB',
  de_CH: 'de-CH',
  it_CH: 'it-CH',
  pt_BR: 'pt-BR',
}

/** The saved language. */
function getAppLocale(): string {
  return SettingsStorageService.language.get() || DEFAULT_LOCALE
}

/** The saved language, put right where it is an old or an unknown one. */
export function getValidLocale(supported: readonly string[]): string {
  const saved = SettingsStorageService.language.get()
  if (!saved) return DEFAULT_LOCALE
  const migrated = LEGACY_LOCALE_MIGRATIONS[saved] ?? saved
  const valid = supported.includes(migrated) ? migrated : DEFAULT_LOCALE
  if (valid !== saved) SettingsStorageService.language.set(valid)
  return valid
}

/**
 * By whose rules a browser writes dates and lists and sorts names. Of Bosnian Chromium knows little but the plurals; the
 * Serbian of Bosnia is written the same way.
 */
export const localeOfFormats = (language: string): string => (language === 'bs' ? 'sr-Latn-BA' : language)

const collatorCache = new Map<string, Intl.Collator>()

/** Sorts as people do in a language: accents count, capitals don't. Without a language, in the saved one. */
export function createAppCollator(localeOverride?: string, options?: Intl.CollatorOptions): Intl.Collator {
  const locale = localeOfFormats(localeOverride || getAppLocale())
  const all: Intl.CollatorOptions = { sensitivity: 'accent', ...options }
  const key = `${locale}:${JSON.stringify(all)}`
  let collator = collatorCache.get(key)
  if (!collator) collatorCache.set(key, (collator = new Intl.Collator(locale, all)))
  return collator
}
