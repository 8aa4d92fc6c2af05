// @vitest-environment happy-dom
// Which look a saved theme name gives.
import { expect, onTestFinished, test, vi } from 'vitest'
import { resolveThemeClass } from '#ui/kit/theme/resolveThemeClass.ts'

test.each([
  ['Light', false, 'theme-default-light'],
  ['Dark', false, 'theme-dark'],
  ['Navy  Blue', false, 'theme-navyBlue'],
  ['System Settings', true, 'theme-dark'],
  ['System Settings', false, 'theme-default-light'],
  ['Sepia', true, 'theme-default-light'],
  ['', true, 'theme-default-light'],
])('%j gives, with a dark system: %s, %s', (saved, matches, expected) => {
  vi.stubGlobal('matchMedia', () => ({ matches }))
  onTestFinished(() => void vi.unstubAllGlobals())
  expect(resolveThemeClass(saved)).toBe(expected)
})

test('a brand may want the dark icons in its light look', () => {
  document.documentElement.style.setProperty('--dark_theme_icons', '1')
  onTestFinished(() => void document.documentElement.style.removeProperty('--dark_theme_icons'))
  expect(resolveThemeClass('Light')).toBe('theme-default-dark')
})
