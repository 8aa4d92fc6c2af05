// What a write changes in a file, as the content of a second file. That is complete before the first is touched, so
// whoever finds it can finish a write that was interrupted.

/** The pages of a database are one or several blocks, and it changes them whole. */
export const BLOCK_BYTES = 4096
const DIGEST_BYTES = 32

/** Where a database keeps its application's id: four bytes, in which ours tells one state of a file from every other. */
export const MARK = { at: 68, length: 4 }
export const markOf = (bytes: Uint8Array): number => new DataView(bytes.buffer, bytes.byteOffset).getInt32(0)

interface Change {
  at: number
  bytes: Uint8Array<ArrayBuffer>
}

export interface FileChanges {
  /** The size of the whole file afterwards. */
  size: number
  changes: Change[]
}

export const changesFileOf = (filename: string): string => `${filename}.changes`

/** The name of the lock that is held while a file is read or written: another tab must not see half of a write. */
export const lockOf = (filename: string): string => `file ${filename}`

/**
 * The blocks in which two contents differ. Neighbouring blocks are one change. Both contents begin at `at` in their
 * files.
 */
export function differences(stored: Uint8Array, content: Uint8Array<ArrayBuffer>, at: number): Change[] {
  const changes: Change[] = []
  let start = -1
  for (let block = 0; block < content.length; block += BLOCK_BYTES) {
    const end = Math.min(block + BLOCK_BYTES, content.length)
    const isSame = end <= stored.length && areEqual(stored.subarray(block, end), content.subarray(block, end))
    if (!isSame && start < 0) start = block
    if (start >= 0 && (isSame || end === content.length))
      changes.push({ at: at + start, bytes: content.subarray(start, isSame ? block : end) })
    if (isSame) start = -1
  }
  return changes
}

function areEqual(a: Uint8Array, b: Uint8Array): boolean {
  for (let at = 0; at < a.length; at++) if (a[at] !== b[at]) return false
  return true
}

const digestOf = async (bytes: Uint8Array<ArrayBuffer>) =>
  new Uint8Array(await crypto.subtle.digest('SHA-256', bytes))

/**
 * Packs changes as the second file has them: a digest, the length of what follows it as JSON, the places as JSON, and
 * the bytes for them.
 */
export async function pack({ size, changes }: FileChanges): Promise<Uint8Array<ArrayBuffer>> {
  const places = changes.map(({ at, bytes }) => [at, bytes.length])
  const head = new TextEncoder().encode(JSON.stringify({ size, places }))
  const parts = [
    new Uint8Array(Uint32Array.of(head.length).buffer),
    head,
    ...changes.map(({ bytes }) => bytes),
  ]
  const packed = new Uint8Array(await new Blob(parts).arrayBuffer())
  return new Uint8Array(await new Blob([await digestOf(packed), packed]).arrayBuffer())
}

/** The changes in a second file. Nothing when its own writing was interrupted: then the first file is untouched. */
export async function unpack(stored: Uint8Array<ArrayBuffer>): Promise<FileChanges | undefined> {
  const packed = stored.slice(DIGEST_BYTES)
  const digest = await digestOf(packed)
  if (packed.length === 0 || !areEqual(digest, stored.subarray(0, DIGEST_BYTES))) return undefined
  const [length = 0] = new Uint32Array(packed.buffer, 0, 1)
  let from = 4 + length
  const { size, places } = JSON.parse(new TextDecoder().decode(packed.subarray(4, from))) as {
    size: number
    places: [at: number, length: number][]
  }
  const changes = places.map(([at, bytes]) => ({ at, bytes: packed.subarray(from, (from += bytes)) }))
  return { size, changes }
}

/** The content of a file as the write would have left it. */
export function withChanges(content: Uint8Array, { size, changes }: FileChanges): Uint8Array<ArrayBuffer> {
  const changed = new Uint8Array(size)
  changed.set(content.subarray(0, size))
  for (const { at, bytes } of changes) changed.set(bytes, at)
  return changed
}
