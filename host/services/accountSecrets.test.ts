import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { setupAccountSecrets } from '#host/services/accountSecrets.ts'
import { log } from '#host/services/log/log.ts'
import { Settings } from '#host/services/settings.ts'

const { handlers, keyStore } = vi.hoisted(() => ({
  handlers: new Map<string, (args: unknown[]) => unknown>(),
  keyStore: { user: 'nora', key: 'v11' },
}))
vi.mock('#host/main/requests.ts', () => ({
  handle: (member: string, _rules: unknown, run: (args: unknown[]) => unknown) => handlers.set(member, run),
}))
vi.mock('electron', () => ({
  safeStorage: {
    encryptStringAsync: (text: string) =>
      keyStore.key
        ? Promise.resolve(Buffer.from(`${keyStore.key}:${keyStore.user}:${text}`))
        : Promise.reject(new Error('locked')),
    decryptStringAsync: (encrypted: Buffer) => {
      const [key, user, text] = encrypted.toString().split(':')
      return user === keyStore.user
        ? Promise.resolve({ result: text, shouldReEncrypt: key !== keyStore.key })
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
  Object.assign(keyStore, { user: 'nora', key: 'v11' })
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
  keyStore.key = 'v10'
  await ask('setAccountData', 'first', '1234')
  expect(settings.getAccount('pbx_larkfield_test7')).toBeUndefined()
  expect(await secrets()).toEqual(['', ''])
})

test('what an older key encrypted moves to the new one when it is read', async () => {
  await ask('setAccountData', 'first', '')
  keyStore.key = 'v12'
  expect(await ask('getAccountPassword')).toBe('first')
  expect(atob(settings.getAccount('pbx_larkfield_test7')?.password ?? '')).toMatch(/^v12/)
})

test('a password that is saved while the older one moves to a new key stays', async () => {
  await ask('setAccountData', 'first', '')
  keyStore.key = 'v12'
  await Promise.all([ask('setAccountData', 'second', ''), ask('getAccountPassword')])
  expect(await ask('getAccountPassword')).toBe('second')
})

test('a save that fails is logged, and leaves what was there', async () => {
  const logged = vi.spyOn(log, 'error').mockReturnValue()
  await ask('setAccountData', 'first', '1234')
  keyStore.key = ''
  await ask('setAccountData', 'second', '')
  expect(logged).toHaveBeenCalledOnce()
  expect(await secrets()).toEqual(['first', '1234'])
})
