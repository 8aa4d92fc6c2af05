// The three things that the call history asks of the PBX.
import type {
  CallHistoryRequest,
  CallHistorySeenRequest,
  ClearCallHistoryRequest,
} from '#ui/calls/callHistory.wire.ts'

export interface HistoryLink {
  send(request: CallHistoryRequest | CallHistorySeenRequest | ClearCallHistoryRequest): void
}

abstract class Sender {
  protected readonly link: HistoryLink

  constructor(link: HistoryLink) {
    this.link = link
  }
}

export class CallHistorySynchronizer extends Sender {
  readonly #limit: number

  constructor(link: HistoryLink, limit: number) {
    super(link)
    if (!limit) throw new Error('Invalid arguments')
    this.#limit = limit
  }

  sync(lastFetch: number): void {
    this.link.send({ action: 'cmd_get_call_history', last_fetch: lastFetch, limit: this.#limit })
  }
}

export class CallHistoryMissedCallsClearer extends Sender {
  /** The PBX was told that the missed calls are seen, and hasn't sent their count since. */
  pending = false

  clear(): void {
    if (this.pending) return
    this.pending = true
    this.link.send({ action: 'cmd_call_history_seen' })
  }
}

export class CallHistoryDeleter extends Sender {
  delete(): void {
    this.link.send({ action: 'cmd_clear_call_history' })
  }
}
