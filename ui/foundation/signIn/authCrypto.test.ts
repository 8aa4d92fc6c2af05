// Checks the login's cipher against texts sealed by another program (openssl enc -aes-256-cbc), so that an error
// made the same way in both directions shows.
import {
  AuthCryptoService,
  bytesToHex,
  deriveSecretKey,
  isValidHex,
  rot13,
  textToBytes,
  unfoldNonce,
} from './authCrypto.ts'
import { expect, test, vi } from 'vitest'

const vector = '0123456789abcdef'
const key = '87cfb78ff0a35b3039b140382509818b67f033923b17be16a81adb1038e249da'

test('rot13 turns letters within their alphabet and leaves the rest', () => {
  expect(rot13('N:a-Mz09é[`{@')).toBe('A:n-Zm09é[`{@')
})

test.each([
  ['with a further part', 'Key9:0123456789abcdef:rest'],
  ['without one', 'Key9:0123456789abcdef'],
])('a nonce %s unfolds to key and vector', (_, text) => {
  expect(unfoldNonce(bytesToHex(textToBytes(rot13(text))))).toEqual({ randomKey: 'Key9', initVector: vector })
})

test.each([
  [
    'a record with text of two scripts',
    { name: 'Zoë 山本', nested: [1, null] },
    '9c6d2cc6ae115ea63483120cf148debfd94eb210cc42c743b03be08ca04643130c535707fd8cb8fabed31c111591f0be',
  ],
  [
    '16 bytes, which get a whole block of padding',
    '12345678901234',
    '4bccfe740e8c352523b2ef654dfe061f760ce495634fe550e27ab5be67440e07',
  ],
])('%s is sealed with the key of the identity and read back', async (_, value, sealed) => {
  expect(await deriveSecretKey('ünal@larkfield.test', 'random')).toBe(key)
  const service = new AuthCryptoService(vector, key)
  expect(await service.encrypt(value)).toBe(sealed)
  expect(await service.decrypt(sealed)).toBe(JSON.stringify(value))
})

test('what does not decrypt gives null and tells why', async () => {
  const sealed = await new AuthCryptoService(vector, key).encrypt({ a: 1 })
  const failed = vi.fn()
  const other = new AuthCryptoService(vector, key.replace(/^../, '00'), failed)
  for (const text of [sealed, 'not hex', sealed.slice(2), '']) expect(await other.decrypt(text)).toBeNull()
  expect(failed).toHaveBeenCalledTimes(4)
  await expect(new AuthCryptoService('short', key).encrypt({})).rejects.toThrow()
  await expect(new AuthCryptoService(vector, '').encrypt({})).rejects.toThrow()
})

test.each([
  ['00fFa1', true],
  ['', false],
  ['abc', false],
  ['0x12', false],
  [undefined, false],
])('%j as hexadecimal text: %s', (text, valid) => {
  expect(isValidHex(text)).toBe(valid)
})
