// Gives a page that is on show another theme or language, and finds the texts that don't fit it.
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'

export const THEME_CLASSES = {
  light: 'theme-default-light',
  dark: 'theme-dark',
  'navy-blue': 'theme-navyBlue',
}

interface Catalogue {
  [name: string]: string | Catalogue
}

interface Translator {
  locale: object
  show(language: string): Promise<void>
}

const catalogueOf = (language: string) =>
  JSON.parse(readFileSync(join(import.meta.dirname, `../locales/${language}.json`), 'utf8')) as Catalogue

const textsOf = (catalogue: Catalogue): string[] =>
  Object.values(catalogue).flatMap((value) => (typeof value === 'string' ? value : textsOf(value)))

export async function showTheme(page: Page, themeClass: string): Promise<void> {
  await page.evaluate(
    ([wanted, all]) => {
      document.body.classList.remove(...all)
      document.body.classList.add(wanted)
    },
    [themeClass, Object.values(THEME_CLASSES)] as const,
  )
}

/**
 * Changes the language in every window of the page's program. Texts that were made before stay as they are: those of an
 * open confirmation, and those that the host has given to a small window.
 */
export async function showLanguage(page: Page, language: string): Promise<void> {
  // A new window may not have reached the program's page yet.
  const hasArrived = (window: Page) => new URL(window.url()).origin === new URL(page.url()).origin
  for (const window of page.context().pages().filter(hasArrived))
    await window.evaluate(async (code) => {
      // Changing the language in the settings would leave the screen. The page's translator is an export of one of its
      // first files.
      for (const { href } of document.querySelectorAll<HTMLLinkElement>('link[rel=modulepreload]')) {
        const exports = (await import(href)) as Record<string, Partial<Translator> | undefined>
        const translator = Object.values(exports).find((value) => value?.locale && value.show)
        if (translator) return translator.show?.(code)
      }
      throw new Error('The page has no translator')
    }, language)
}

/**
 * Finds keys that show in place of their texts, and texts of the program's own that are cut off. Names and messages may be
 * cut.
 */
export function faultyTexts(page: Page, language: string): Promise<string[]> {
  const known = { texts: textsOf(catalogueOf(language)), namespaces: Object.keys(catalogueOf('en')) }
  return page.evaluate(({ texts, namespaces }) => {
    const own = new Set(texts)
    const key = new RegExp(`^(${namespaces.join('|')})(\\.\\w+)+$`)
    const faults: string[] = []
    for (const element of document.body.querySelectorAll<HTMLElement>('*')) {
      const text = element.textContent.trim()
      const labels = ['aria-label', 'placeholder', 'title'].map((name) => element.getAttribute(name) ?? '')
      faults.push(...[text, ...labels].filter((shown) => key.test(shown)).map((shown) => `raw key: ${shown}`))
      // Texts for screen readers alone are one pixel wide, and not cut.
      const isCut = element.clientWidth > 1 && element.scrollWidth > element.clientWidth + 1
      if (isCut && own.has(text)) faults.push(`cut: ${text}`)
    }
    return faults
  }, known)
}
