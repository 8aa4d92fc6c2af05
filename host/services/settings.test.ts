import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { log } from '#host/services/log/log.ts'
import { Settings } from '#host/services/settings.ts'

let folder: string
let file: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'settings-'))
  file = join(folder, 'profile/settings.json')
})
afterEach(() => rmSync(folder, { recursive: true }))

/** What one run of the program does with its settings. */
async function run(action: (settings: Settings) => void, { endsAtOnce = false } = {}): Promise<void> {
  const settings = new Settings(file)
  action(settings)
  if (endsAtOnce) settings.finish()
  await settings.saved
}

test('what is set is there at the next start, beside what others wrote', async () => {
  await run((settings) => settings.set('window-bounds', { width: 900, height: 600 }))
  writeFileSync(file, '{ "preferences": { "other": 1 }, "window-bounds": { "width": 900, "height": 600 } }')
  await run((settings) => settings.set('preferences.language', 'de-CH'))
  const next = new Settings(file)
  expect(next.get('preferences.language')).toBe('de-CH')
  expect(next.get('window-bounds')).toEqual({ width: 900, height: 600 })
  expect(JSON.parse(readFileSync(file, 'utf8'))).toMatchObject({ preferences: { other: 1 } })
})

test('the end of the program doesn’t cut off what was just set', async () => {
  const sizes = [700, 800, 900]
  await run(
    (settings) => {
      for (const width of sizes) settings.set('window-bounds', { width, height: 600 })
    },
    { endsAtOnce: true },
  )
  expect(new Settings(file).get('window-bounds')?.width).toBe(900)
})

test('what the disk refused is tried again at the end', async () => {
  vi.spyOn(log, 'error').mockReturnValueOnce()
  // Something lies where the new file is written.
  mkdirSync(`${file}.part`, { recursive: true })
  const settings = new Settings(file)
  settings.set('preferences.language', 'hr')
  await settings.saved
  expect(existsSync(file)).toBe(false)
  settings.finish()
  expect(new Settings(file).get('preferences.language')).toBe('hr')
})

test('a damaged file is kept aside, and a value of another form counts as absent', async () => {
  vi.spyOn(log, 'warn').mockImplementation(() => undefined)
  await run((settings) => settings.set('preferences.language', 'en'))
  writeFileSync(file, '{ "window-bounds": ')
  expect(new Settings(file).get('preferences.language')).toBeUndefined()
  expect(existsSync(`${file}.damaged`)).toBe(true)
  writeFileSync(file, '{ "window-bounds": { "width": "wide" } }')
  expect(new Settings(file).get('window-bounds')).toBeUndefined()
})

test('an account is an entry of its own, and never takes the place of a setting', async () => {
  const data = { password: 'x', pin: 'y' }
  await run((settings) => {
    settings.set('preferences.language', 'en')
    settings.setAccount('pbx_test7', data)
    expect(() => settings.setAccount('preferences', data)).toThrow()
    expect(() => settings.setAccount('preferences', undefined)).toThrow()
  })
  const next = new Settings(file)
  expect([next.getAccount('pbx_test7'), next.get('preferences.language')]).toEqual([data, 'en'])
})
