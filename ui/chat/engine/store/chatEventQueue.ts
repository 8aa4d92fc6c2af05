// The chat events that arrive while a synchronisation runs, and the replies among them.
import { timeOf } from '#ui/chat/engine/eventTime.ts'
import { FifoQueue } from '#ui/foundation/lists/fifoQueue.ts'
import type { CvpEvent } from '#ui/session/cvpEvent.ts'

/** A reply that waits, as the function that will take it. */
type HeldReply = () => void

export class ChatEventQueue extends FifoQueue<CvpEvent | HeldReply> {
  readonly #ignored: readonly string[]

  /** @param ignored names of events that are worth nothing later */
  constructor(ignored: readonly string[] = []) {
    super()
    this.#ignored = ignored
  }

  override enqueue(frame: CvpEvent | HeldReply): void {
    if (typeof frame === 'function') super.enqueue(frame)
    else if (!this.#ignored.includes(frame.getName()))
      super.enqueue(Object.assign(frame, { timestamp: timeOf(frame) }))
  }
}
