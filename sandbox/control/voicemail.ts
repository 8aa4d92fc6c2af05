// How tests fill and empty a voice mailbox.
import type { VoicemailFolder } from '#ui/session/voicemail.wire.ts'
import type { Pbx } from '#sandbox/pbx.ts'
import { changeMailbox, type Message } from '#sandbox/services/phone/voicemail.ts'
import { partyOf } from '#sandbox/telephony/callees.ts'
import { findCaller, findPerson, type Caller } from './callers.ts'

export interface MessageOptions extends Partial<Pick<Message, 'duration' | 'format' | 'timestamp'>> {
  from?: Caller
  folder?: VoicemailFolder
}

export class VoicemailControl {
  readonly #pbx: Pbx

  constructor(pbx: Pbx) {
    this.#pbx = pbx
  }

  /** Leaves a message: unless told otherwise, three seconds of WAV from a colleague, just now, among the new ones. */
  leave(email: string, { from = 'colleague', folder = 'new', ...rest }: MessageOptions = {}): void {
    const caller = findCaller(this.#pbx, from)
    const message: Message = {
      from: 'extension' in caller ? partyOf(caller) : caller,
      duration: 3,
      format: 'wav',
      timestamp: Math.floor(Date.now() / 1000),
      ...rest,
    }
    changeMailbox(this.#pbx, findPerson(this.#pbx, email), (mailbox) => mailbox[folder].push(message))
  }

  empty(email: string): void {
    changeMailbox(this.#pbx, findPerson(this.#pbx, email), (mailbox) =>
      Object.assign(mailbox, { urgent: [], new: [], old: [] }),
    )
  }
}
