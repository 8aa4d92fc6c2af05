// `safeStorage`: encrypts texts with a key that lies in a file beside the program's folders. Only the user's own account
// can read that file, and whoever reads it can read the texts: a key store of the operating system would guard them better.
import type { SafeStorage } from 'electron'
import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto'
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { app } from '#electron-local/app.ts'

type Members = 'decryptStringAsync' | 'encryptStringAsync'

const CIPHER = 'aes-256-gcm'
const NONCE_LENGTH = 12
const TAG_LENGTH = 16

let key: Buffer | undefined

/** One key for all profiles of the program, made when it is needed first. */
function loadKey(): Buffer {
  const folder = app.getPath('appData')
  const file = join(folder, `${app.name}.key`)
  try {
    return readFileSync(file)
  } catch {
    mkdirSync(folder, { recursive: true })
    // Never replaces a key: what it encrypted would be lost.
    writeFileSync(file, randomBytes(32), { flag: 'wx', mode: 0o600 })
    return readFileSync(file)
  }
}

export const safeStorage: Pick<SafeStorage, Members> = {
  encryptStringAsync: (plainText) => Promise.try(encrypt, plainText),
  decryptStringAsync: (encrypted) => Promise.try(decrypt, encrypted),
}

function encrypt(plainText: string): Buffer {
  const nonce = randomBytes(NONCE_LENGTH)
  const cipher = createCipheriv(CIPHER, (key ??= loadKey()), nonce)
  const encrypted = Buffer.concat([cipher.update(plainText, 'utf8'), cipher.final()])
  return Buffer.concat([nonce, cipher.getAuthTag(), encrypted])
}

function decrypt(encrypted: Buffer): { result: string; shouldReEncrypt: boolean } {
  const nonce = encrypted.subarray(0, NONCE_LENGTH)
  const tag = encrypted.subarray(NONCE_LENGTH, NONCE_LENGTH + TAG_LENGTH)
  const decipher = createDecipheriv(CIPHER, (key ??= loadKey()), nonce, { authTagLength: TAG_LENGTH })
  decipher.setAuthTag(tag)
  const text = decipher.update(encrypted.subarray(NONCE_LENGTH + TAG_LENGTH))
  return { result: Buffer.concat([text, decipher.final()]).toString('utf8'), shouldReEncrypt: false }
}
