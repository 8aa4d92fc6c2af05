// A queue that gives its elements back in the order in which they came.

export class FifoQueue<Element> {
  #elements: Element[] = []
  /** Where the oldest element lies; those before it are gone. */
  #first = 0

  enqueue(element: Element): void {
    this.#elements.push(element)
  }

  /** The oldest element; nothing when the queue is empty. */
  dequeue(): Element | undefined {
    if (this.isEmpty()) return undefined
    const element = this.#elements[this.#first++]
    if (this.isEmpty()) {
      this.#elements = []
      this.#first = 0
    }
    return element
  }

  /** Goes through the elements from the oldest on, and leaves them in the queue. */
  *[Symbol.iterator](): Generator<Element, undefined> {
    yield* this.#elements.slice(this.#first)
  }

  isEmpty(): boolean {
    return this.#first === this.#elements.length
  }
}
