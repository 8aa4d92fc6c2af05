// The host's own texts: menus, tray and small windows. The pages have theirs.
import { readdirSync, readFileSync } from 'node:fs'
import { join, parse } from 'node:path'
import { log } from '#host/services/log/log.ts'
import type english from '../../translations/en.json'

const FALLBACK_LANGUAGE = 'en'

interface Texts {
  [name: string]: string | Texts
}

/** Every dotted key of a translation file; the plural forms of a text count as one. */
type KeysOf<Tree> = {
  [Name in keyof Tree & string]: Tree[Name] extends string
    ? Name extends `${infer Plural}_${string}`
      ? Plural
      : Name
    : `${Name}.${KeysOf<Tree[Name]>}`
}[keyof Tree & string]
export type TextKey = KeysOf<typeof english>

export interface TextOptions {
  /** Chooses the plural form, too. */
  count?: number
  /** Values are escaped for markup; whoever shows plain text turns that off. */
  escapeValue?: boolean
  [placeholder: string]: string | number | boolean | undefined
}

let folder = ''
let supported: string[] = []
/** The language's own texts first, then those that stand in for what it lacks. */
let languages: { code: string; texts: Texts }[] = []

/** The codes of the translation files in a folder. */
export function loadSupportedLanguages(folderPath: string): string[] {
  try {
    return readdirSync(folderPath)
      .map((name) => parse(name))
      .filter(({ ext }) => ext === '.json')
      .map(({ name }) => name)
  } catch {
    return []
  }
}

/** Begins in the given language, or in English when there is no file of exactly that name. */
export function initializei18n(language: string, folderPath: string): void {
  folder = folderPath
  supported = loadSupportedLanguages(folder)
  changeLanguage(supported.includes(language) ? language : FALLBACK_LANGUAGE)
  log.debug(`Initialized i18n with supported languages: ${supported.join(', ')}`)
}

/** "it-CH" takes what it lacks from "it", and every language from English. */
export function changeLanguage(language: string): void {
  const codes = new Set([language, language.replace(/-.*$/, ''), FALLBACK_LANGUAGE])
  languages = [...codes]
    .filter((code) => supported.includes(code))
    .map((code) => ({
      code,
      texts: JSON.parse(readFileSync(join(folder, `${code}.json`), 'utf8')) as Texts,
    }))
}

export function t(key: TextKey, { escapeValue = true, ...values }: TextOptions = {}): string {
  for (const { code, texts } of languages) {
    const text = find(texts, key, values.count, code)
    if (text === undefined) continue
    return text.replace(/\{(\w+)\}/g, (placeholder, name: string) => {
      const value = String(values[name] ?? placeholder)
      return escapeValue ? escapeMarkup(value) : value
    })
  }
  return key
}

function find(texts: Texts, key: string, count: number | undefined, language: string): string | undefined {
  const path = key.split('.')
  const last = path.pop() ?? ''
  let owner: string | Texts | undefined = texts
  for (const name of path) owner = typeof owner === 'object' ? owner[name] : undefined
  if (typeof owner !== 'object') return undefined
  const plural = count === undefined ? undefined : new Intl.PluralRules(language).select(count)
  const text = owner[`${last}_${plural}`] ?? owner[`${last}_other`] ?? owner[last]
  return typeof text === 'string' ? text : undefined
}

export const escapeMarkup = (value: string): string =>
  value.replace(/[&<>"']/g, (character) => `&#${character.charCodeAt(0)};`)
