// Writes the arguments and answers of messages as text, and reads them back: JSON, and beside it what JSON can't say.
import { putBack, takeOut, type Taken } from '#electron-local/structure.ts'

type Special = ['undefined'] | ['bigint' | 'number' | 'date' | 'buffer', string] | ['view', string, ViewName]

/** The kinds of byte arrays: as in Electron, bytes arrive as the kind that they were sent as. */
const views = {
  BigInt64Array,
  BigUint64Array,
  DataView,
  Float32Array,
  Float64Array,
  Int8Array,
  Int16Array,
  Int32Array,
  Uint8Array,
  Uint8ClampedArray,
  Uint16Array,
  Uint32Array,
} satisfies Record<string, View>
type View = new (buffer: ArrayBuffer) => ArrayBufferView
type ViewName = keyof typeof views

declare global {
  // Chromium has these methods; Node 24 doesn't yet.
  interface Uint8Array {
    toBase64?(): string
  }
  interface Uint8ArrayConstructor {
    fromBase64?(text: string): Uint8Array
  }
}

export function pack(value: unknown): string {
  return JSON.stringify(takeOut(value, special))
}

/**
 * Undoes `pack`: the text holds a pair, the plain rest and a list of paths with their special
 * parts. Each part is turned back into its value before it is put in at its path.
 */
export function unpack(text: string): unknown {
  const [rest, taken] = JSON.parse(text) as [unknown, Taken<Special>]
  return putBack(
    rest,
    taken.map(([path, part]) => [path, read(part)]),
  )
}

const notCloned = () => new TypeError('An object could not be cloned.')

/**
 * Gives `undefined` for what JSON can carry itself, a tagged text for what it can't, and throws
 * for what can't be sent, such as functions or a Map.
 */
function special(part: unknown): Special | undefined {
  switch (typeof part) {
    case 'undefined':
      return ['undefined']
    case 'bigint':
      return ['bigint', part.toString()]
    case 'number':
      // JSON would write NaN and the infinities as null, so they travel as text: Infinity becomes
      // ['number', 'Infinity'].
      return Number.isFinite(part) ? undefined : ['number', part.toString()]
    case 'string':
    case 'boolean':
      return undefined
    case 'function':
    case 'symbol':
      throw notCloned()
    default:
      if (part instanceof Date) return ['date', part.getTime().toString()]
      if (part instanceof ArrayBuffer) return ['buffer', write(new Uint8Array(part))]
      // The tag names the built-in kind even for a subclass, so Node's `Buffer` is sent as
      // 'Uint8Array'.
      if (ArrayBuffer.isView(part)) return ['view', write(part), (part as Uint8Array)[Symbol.toStringTag]]
      if (part === null || Array.isArray(part)) return undefined
      if (Object.prototype.toString.call(part) === '[object Object]') return undefined
      throw notCloned()
  }
}

function write({ buffer, byteOffset, byteLength }: ArrayBufferView): string {
  // A view may cover just a part of its buffer: with offset 4 and length 8 over 16 bytes, only
  // those 8 are written.
  const bytes = new Uint8Array(buffer, byteOffset, byteLength)
  return bytes.toBase64?.() ?? Buffer.from(buffer as ArrayBuffer, byteOffset, byteLength).toString('base64')
}

/**
 * `Buffer.from` may place short data in a pool shared with other buffers. Copying it into a new
 * array makes `.buffer` hold these bytes and no others.
 */
const readBytes = (text: string): ArrayBuffer =>
  (Uint8Array.fromBase64?.(text) ?? new Uint8Array(Buffer.from(text, 'base64'))).buffer as ArrayBuffer

function read([kind, text, view]: Special): unknown {
  switch (kind) {
    case 'undefined':
      return undefined
    case 'bigint':
      return BigInt(text)
    case 'number':
      return Number(text)
    case 'date':
      return new Date(Number(text))
    case 'buffer':
      return readBytes(text)
    case 'view':
      // Length follows from the bytes: 8 of them make a Float32Array of 2 elements.
      return new (views[view] as View)(readBytes(text))
  }
}
