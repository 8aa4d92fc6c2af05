// The cipher of one login: what a nonce unfolds to, the key made from it, and the records sealed with both.
// Runs on WebCrypto, so pages and servers compute the same.

const SHIFT = 13

/** Replaces each Latin letter by the one 13 places further on; everything else stays. */
export function rot13(text: string): string {
  return text.replace(/[a-z]/gi, (letter) => {
    const first = letter <= 'Z' ? 65 : 97
    return String.fromCharCode(((letter.charCodeAt(0) - first + SHIFT) % 26) + first)
  })
}

/** True for text that `hexToBytes` takes: whole bytes, and at least one. */
export function isValidHex(text: unknown): text is string {
  return typeof text === 'string' && text.length % 2 === 0 && /^[0-9a-f]+$/i.test(text)
}

export function bytesToHex(bytes: Uint8Array): string {
  return Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('')
}

function hexToBytes(hex: string): Uint8Array<ArrayBuffer> {
  if (!isValidHex(hex)) throw new Error('Not hexadecimal text')
  return Uint8Array.from({ length: hex.length / 2 }, (_, i) => parseInt(hex.slice(2 * i, 2 * i + 2), 16))
}

/** One byte for each character: for nonces and vectors, which hold no character above 255. */
export function textToBytes(text: string): Uint8Array<ArrayBuffer> {
  return Uint8Array.from(text, (character) => character.charCodeAt(0))
}

function bytesToText(bytes: Uint8Array): string {
  return Array.from(bytes, (byte) => String.fromCharCode(byte)).join('')
}

/** SHA-256 of the text's UTF-8 bytes as 64 lower-case digits. */
export async function sha256Hex(text: string): Promise<string> {
  return bytesToHex(new Uint8Array(await crypto.subtle.digest('SHA-256', new TextEncoder().encode(text))))
}

/** What the hexadecimal text of a nonce holds. */
export function unfoldNonce(nonce: string): { randomKey: string; initVector: string } {
  const [randomKey = '', initVector = ''] = rot13(bytesToText(hexToBytes(nonce))).split(':')
  return { randomKey, initVector }
}

/** The key of one login: `identity` is the e-mail or token that the login request names. */
export function deriveSecretKey(identity: string, randomKey: string): Promise<string> {
  return sha256Hex(identity + randomKey)
}

/** AES-CBC with PKCS#7 padding over JSON text; cipher text travels as hexadecimal digits. */
export class AuthCryptoService {
  readonly #initVector: string
  readonly #secretKey: string
  readonly #onDecryptionFailure: (error: unknown) => void
  #key: Promise<CryptoKey> | undefined

  /**
   * @param initVector 16 characters, one byte each
   * @param secretKey the key's bytes in hexadecimal
   * @param onDecryptionFailure told why a `decrypt` gave null, for the caller's log
   */
  constructor(
    initVector: string,
    secretKey: string,
    onDecryptionFailure: (error: unknown) => void = () => undefined,
  ) {
    this.#initVector = initVector
    this.#secretKey = secretKey
    this.#onDecryptionFailure = onDecryptionFailure
  }

  /** Rejects when the key or the vector has the wrong length. */
  async encrypt(value: unknown): Promise<string> {
    const plain = new TextEncoder().encode(JSON.stringify(value))
    const cipher = await crypto.subtle.encrypt(this.#algorithm(), await this.#importedKey(), plain)
    return bytesToHex(new Uint8Array(cipher))
  }

  /** The JSON text that was encrypted, or null on any failure. */
  async decrypt(hex: string): Promise<string | null> {
    try {
      const plain = await crypto.subtle.decrypt(this.#algorithm(), await this.#importedKey(), hexToBytes(hex))
      return new TextDecoder('utf-8', { fatal: true }).decode(plain)
    } catch (error) {
      this.#onDecryptionFailure(error)
      return null
    }
  }

  #algorithm(): AesCbcParams {
    return { name: 'AES-CBC', iv: textToBytes(this.#initVector) }
  }

  async #importedKey(): Promise<CryptoKey> {
    this.#key ??= crypto.subtle.importKey('raw', hexToBytes(this.#secretKey), 'AES-CBC', false, [
      'encrypt',
      'decrypt',
    ])
    return this.#key
  }
}
