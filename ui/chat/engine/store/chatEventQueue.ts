// The chat events that arrive while a synchronisation runs.
import { FifoQueue } from '#ui/foundation/lists/fifoQueue.ts'
import type { CvpEvent } from '#ui/session/cvpEvent.ts'

export class ChatEventQueue extends FifoQueue<CvpEvent> {
  readonly #ignored: readonly string[]

  /** @param ignored names of events that are worth nothing later */
  constructor(ignored: readonly string[] = []) {
    super()
    this.#ignored = ignored
  }

  override enqueue(event: CvpEvent): void {
    if (!this.#ignored.includes(event.getName())) super.enqueue(event)
  }
}
