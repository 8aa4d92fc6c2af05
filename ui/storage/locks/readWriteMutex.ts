// A lock that readers share and a writer has alone.
import { Mutex } from '#ui/storage/locks/mutex.ts'

export class ReadWriteMutex extends Mutex {
  #readers = 0
  /** Ends the turn of the writer, or of the readers together. */
  #unlock: (() => void) | undefined

  /** Joins the readers that are at work, else waits in line. */
  async readLock(): Promise<void> {
    if (this.#readers === 0) this.#unlock = await this.lock()
    this.#readers++
  }

  async readUnlock(): Promise<void> {
    if (this.#readers === 0) throw new Error('readUnlock(): No locks are acquired')
    this.#readers--
    if (this.#readers === 0) await this.#release()
  }

  async writeLock(): Promise<void> {
    this.#unlock = await this.lock()
  }

  async writeUnlock(): Promise<void> {
    if (!this.#unlock) throw new Error('writeUnlock(): No locks are acquired')
    await this.#release()
  }

  async dispatchRead<Result>(work: () => Result | Promise<Result>): Promise<Result> {
    await this.readLock()
    try {
      return await work()
    } finally {
      await this.readUnlock()
    }
  }

  async dispatchWrite<Result>(work: () => Result | Promise<Result>): Promise<Result> {
    await this.writeLock()
    try {
      return await work()
    } finally {
      await this.writeUnlock()
    }
  }

  async #release(): Promise<void> {
    const unlock = this.#unlock
    this.#unlock = undefined
    unlock?.()
    await Promise.resolve()
  }
}
