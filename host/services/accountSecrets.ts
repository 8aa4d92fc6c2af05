// Keeps password and PIN of each saved account, encrypted so that only this user of the operating system can read them.
// Pages have the tokens that they store sealed in the same way.
import { safeStorage } from 'electron'
import * as z from 'zod'
import { handle } from '#host/main/requests.ts'
import type { AccountData, Settings } from '#host/services/settings.ts'

export function setupAccountSecrets(settings: Settings): void {
  const read = async (accountId: string, field: keyof AccountData) => {
    const stored = settings.getAccount(buildKey(accountId))?.[field]
    return stored ? decrypt(stored) : ''
  }
  const accountId = z.string()

  handle('getAccountPassword', { from: ['main'], args: [accountId] }, ([id]) => read(id, 'password'))
  handle('getAccountPin', { from: ['main'], args: [accountId] }, ([id]) => read(id, 'pin'))
  handle(
    'setAccountData',
    { from: ['main'], args: [accountId, z.string(), z.string()] },
    async ([id, password, pin]) => {
      if (!keepsSecrets()) return
      const key = buildKey(id)
      const encrypted = { password: await encrypt(password), pin: await encrypt(pin) }
      // An empty password means that the page doesn't know it, an empty PIN that there is none.
      const known = password === '' ? settings.getAccount(key)?.password : undefined
      settings.setAccount(key, known ? { ...encrypted, password: known } : encrypted)
    },
  )
  handle('deleteAccountData', { from: ['main'], args: [accountId] }, ([id]) =>
    settings.setAccount(buildKey(id), undefined),
  )

  const text = z.string().max(100_000)
  handle('sealText', { from: ['main', 'dashboard'], args: [text] }, ([plain]) =>
    keepsSecrets() ? encrypt(plain) : '',
  )
  handle('unsealText', { from: ['main', 'dashboard'], args: [text] }, ([sealed]) => decrypt(sealed))
}

/** The settings file takes a dot for the way into a record. */
const buildKey = (accountId: string) => accountId.replaceAll('.', '_')

/** A Linux desktop without a key store "encrypts" with a password that everybody knows. */
const keepsSecrets = () =>
  process.platform !== 'linux' || safeStorage.getSelectedStorageBackend() !== 'basic_text'

const encrypt = async (text: string) => (await safeStorage.encryptStringAsync(text)).toString('base64')

/** What another user or computer encrypted reads as empty. */
async function decrypt(stored: string): Promise<string> {
  if (!keepsSecrets()) return ''
  try {
    return (await safeStorage.decryptStringAsync(Buffer.from(stored, 'base64'))).result
  } catch {
    return ''
  }
}
