import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { Settings } from '#host/services/settings.ts'

let folder: string
let file: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'settings-'))
  file = join(folder, 'profile/settings.json')
})
afterEach(() => rmSync(folder, { recursive: true }))

test('what is set is there at the next start, beside what others wrote', () => {
  new Settings(file).set('window-bounds', { width: 900, height: 600 })
  writeFileSync(file, '{ "preferences": { "other": 1 }, "window-bounds": { "width": 900, "height": 600 } }')
  new Settings(file).set('preferences.language', 'de-CH')
  const next = new Settings(file)
  expect(next.get('preferences.language')).toBe('de-CH')
  expect(next.get('window-bounds')).toEqual({ width: 900, height: 600 })
  expect(JSON.parse(readFileSync(file, 'utf8'))).toMatchObject({ preferences: { other: 1 } })
})

test('a damaged file is kept aside, and a value of another form counts as absent', () => {
  vi.spyOn(console, 'warn').mockImplementation(() => undefined)
  new Settings(file).set('preferences.language', 'en')
  writeFileSync(file, '{ "window-bounds": ')
  expect(new Settings(file).get('preferences.language')).toBeUndefined()
  expect(existsSync(`${file}.damaged`)).toBe(true)
  writeFileSync(file, '{ "window-bounds": { "width": "wide" } }')
  expect(new Settings(file).get('window-bounds')).toBeUndefined()
})
