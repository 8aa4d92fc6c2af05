// Keeps answers for a while, and lets all who ask for the same at once share one request.
import { stopwatch } from '#ui/foundation/time/steadyNow.ts'

/** The parts are encoded, so that a colon in an id can't make two keys one. */
const keyOf = (parts: readonly string[]) => parts.map((part) => `${encodeURIComponent(part)}:`).join('')

export class ReadCache<Data> {
  /** The requests by their keys. One that is still under way doesn't age. */
  readonly #reads = new Map<string, { data: Promise<Data>; age: () => number }>()
  readonly #lifetime: number

  constructor(lifetimeMs: number) {
    this.#lifetime = lifetimeMs
  }

  /** A failure isn't kept; nor is an answer whose key was evicted while it was under way. */
  cachedFetch(parts: readonly string[], fetch: () => Promise<Data>): Promise<Data> {
    const key = keyOf(parts)
    const known = this.#reads.get(key)
    if (known && known.age() < this.#lifetime) return known.data
    const read = { data: fetch(), age: () => 0 }
    this.#reads.set(key, read)
    read.data.then(
      () => (read.age = stopwatch()),
      () => this.#reads.get(key) === read && this.#reads.delete(key),
    )
    return read.data
  }

  /** Forgets the keys that begin with these parts, or all keys if none are given. */
  evictByPrefix(...parts: string[]): void {
    const prefix = keyOf(parts)
    for (const key of this.#reads.keys()) if (key.startsWith(prefix)) this.#reads.delete(key)
  }

  evictExpired(): void {
    for (const [key, { age }] of this.#reads) if (age() >= this.#lifetime) this.#reads.delete(key)
  }
}
