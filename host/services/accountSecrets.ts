// Keeps password and PIN of each saved account, encrypted so that only this user of the operating system can read them.
// Pages have the tokens that they store sealed in the same way.
import { safeStorage } from 'electron'
import * as z from 'zod'
import { handle } from '#host/main/requests.ts'
import { log } from '#host/services/log/log.ts'
import type { AccountData, Settings } from '#host/services/settings.ts'

export function setupAccountSecrets(settings: Settings): void {
  const read = async (accountId: string, field: keyof AccountData) => {
    const key = buildKey(accountId)
    const stored = settings.getAccount(key)?.[field]
    if (!stored) return ''
    const { result, shouldReEncrypt } = await decrypt(stored)
    const renewed = shouldReEncrypt ? await encrypt(result).catch(() => '') : ''
    // The page may have saved another secret meanwhile.
    const account = settings.getAccount(key)
    if (renewed && account?.[field] === stored) settings.setAccount(key, { ...account, [field]: renewed })
    return result
  }
  const save = async (accountId: string, password: string, pin: string) => {
    const key = buildKey(accountId)
    const encrypted = { password: await encrypt(password), pin: await encrypt(pin) }
    if ((password && !encrypted.password) || (pin && !encrypted.pin)) return
    // An empty password means that the page doesn't know it, an empty PIN that there is none.
    const known = password === '' ? settings.getAccount(key)?.password : undefined
    settings.setAccount(key, known ? { ...encrypted, password: known } : encrypted)
  }
  const accountId = z.string()

  handle('getAccountPassword', { from: ['main'], args: [accountId] }, ([id]) => read(id, 'password'))
  handle('getAccountPin', { from: ['main'], args: [accountId] }, ([id]) => read(id, 'pin'))
  handle('setAccountData', { from: ['main'], args: [accountId, z.string(), z.string()] }, (args) =>
    save(...args).catch((error: unknown) => log.error('An account could not be saved:', error)),
  )
  handle('deleteAccountData', { from: ['main'], args: [accountId] }, ([id]) =>
    settings.setAccount(buildKey(id), undefined),
  )

  const text = z.string().max(100_000)
  handle('sealText', { from: ['main', 'dashboard'], args: [text] }, ([plain]) => encrypt(plain))
  handle(
    'unsealText',
    { from: ['main', 'dashboard'], args: [text] },
    async ([sealed]) => (await decrypt(sealed)).result,
  )
}

/** The account's name in the settings file, which takes a dot for the way into a record. */
const buildKey = (accountId: string) => accountId.replaceAll('.', '_')

/**
 * Where no key store answers, Chromium on Linux "encrypts" with a key that everybody knows, whatever the desktop's name
 * promises, and begins the result like this. Electron's documentation doesn't confirm the mark.
 */
const BUILT_IN_KEY_MARK = 'v10'

/** The encrypted text in Base64; empty where it would not be secret. */
export async function encrypt(text: string): Promise<string> {
  const encrypted = await safeStorage.encryptStringAsync(text)
  const isOpen = process.platform === 'linux' && encrypted.toString('latin1').startsWith(BUILT_IN_KEY_MARK)
  return isOpen ? '' : encrypted.toString('base64')
}

/** What another user or computer encrypted reads as empty. */
export async function decrypt(stored: string): Promise<{ result: string; shouldReEncrypt: boolean }> {
  try {
    return await safeStorage.decryptStringAsync(Buffer.from(stored, 'base64'))
  } catch {
    return { result: '', shouldReEncrypt: false }
  }
}
