import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { setupAccountSecrets } from '#host/services/accountSecrets.ts'
import { Settings } from '#host/services/settings.ts'

const { handlers, keyStore } = vi.hoisted(() => ({
  handlers: new Map<string, (args: unknown[]) => unknown>(),
  keyStore: { user: 'nora', backend: 'gnome_libsecret' },
}))
vi.mock('#host/main/requests.ts', () => ({
  handle: (member: string, _rules: unknown, run: (args: unknown[]) => unknown) => handlers.set(member, run),
}))
vi.mock('electron', () => ({
  safeStorage: {
    getSelectedStorageBackend: () => keyStore.backend,
    encryptStringAsync: (text: string) => Promise.resolve(Buffer.from(`${keyStore.user}:${text}`)),
    decryptStringAsync: (encrypted: Buffer) => {
      const [user, text] = encrypted.toString().split(':')
      return user === keyStore.user
        ? Promise.resolve({ result: text, shouldReEncrypt: false })
        : Promise.reject(new Error('another user'))
    },
  },
}))

const id = 'pbx.larkfield.test7'
const ask = (member: string, ...args: unknown[]) => handlers.get(member)?.([id, ...args])
const secrets = async () => [await ask('getAccountPassword'), await ask('getAccountPin')]

let folder: string
let settings: Settings
beforeEach(() => {
  Object.assign(keyStore, { user: 'nora', backend: 'gnome_libsecret' })
  folder = mkdtempSync(join(tmpdir(), 'secrets-'))
  settings = new Settings(join(folder, 'settings.json'))
  setupAccountSecrets(settings)
})
afterEach(async () => {
  await settings.saved
  rmSync(folder, { recursive: true })
})

test('an empty password leaves the stored one, an empty PIN erases it, and deleting takes both', async () => {
  expect(await secrets()).toEqual(['', ''])
  await ask('setAccountData', 'first', '1234')
  expect(settings.getAccount('pbx_larkfield_test7')).toBeDefined()
  await ask('setAccountData', '', '')
  expect(await secrets()).toEqual(['first', ''])
  await ask('deleteAccountData')
  expect(await secrets()).toEqual(['', ''])
  await ask('setAccountData', '', '')
  expect(await secrets()).toEqual(['', ''])
})

test('what another user encrypted reads as empty', async () => {
  await ask('setAccountData', 'first', '1234')
  keyStore.user = 'someone'
  expect(await secrets()).toEqual(['', ''])
})

test.runIf(process.platform === 'linux')('without a key store nothing is stored', async () => {
  keyStore.backend = 'basic_text'
  await ask('setAccountData', 'first', '1234')
  expect(settings.getAccount('pbx_larkfield_test7')).toBeUndefined()
  expect(await secrets()).toEqual(['', ''])
})
