// Puts asynchronous work in a row: the page has one thread, but work that waits lets other work in between.

export class Mutex {
  /** Settles when all who have asked so far have let go. */
  #chain: Promise<void> = Promise.resolve()
  #locked = false

  get locked(): boolean {
    return this.#locked
  }

  /** Resolves when it is the caller's turn, with the function that ends it. */
  lock(): Promise<() => void> {
    const turn = Promise.withResolvers<() => void>()
    this.#chain = this.#chain.then(async () => {
      this.#locked = true
      await new Promise<void>((release) => turn.resolve(release))
      this.#locked = false
    })
    return turn.promise
  }

  async dispatch<Result>(work: () => Result | Promise<Result>): Promise<Result> {
    const unlock = await this.lock()
    try {
      return await work()
    } finally {
      unlock()
    }
  }
}
