// How tests play the contact centre's customers and agents, and trouble its service.
import { OMNI_SOCKET_PATH } from '#ui/contactCentre/omni.wire.ts'
import { OmniChannel } from '#ui/session/omniChannel.wire.ts'
import type { Conversation, Customer, ServedChannel } from '../centre/conversation.ts'
import { receive } from '../centre/reception.ts'
import { customers } from '../company/outsiders.ts'
import type { Pbx } from '../pbx.ts'
import type { FaultList } from '../server/faults.ts'
import { findPerson } from './callers.ts'
import { QueueCallControl } from './queueCalls.ts'

interface Writing {
  channel?: ServedChannel
  /** Somebody with an open conversation in that channel goes on in it. */
  customer?: Customer
}

const helga: Customer = { ...customers.helga, id: customers.helga.number }

export class CentreControl extends QueueCallControl {
  readonly #pbx: Pbx
  readonly #faults: FaultList

  constructor(pbx: Pbx, faults: FaultList) {
    super(pbx)
    this.#pbx = pbx
    this.#faults = faults
  }

  /** A customer writes, in the live chat unless another channel is named. Gives the conversation's id. */
  write(message: string, { channel = OmniChannel.LIVECHAT, customer = helga }: Writing = {}): string {
    return receive(this.#pbx.centre, { channel, customer }, { message }).id
  }

  /** As the server has it, open or ended. */
  conversation(id: string): Conversation {
    const conversation = this.#pbx.centre.conversations.get(id)
    if (!conversation) throw new Error(`There is no conversation ${id}`)
    return conversation
  }

  /** Cuts a person's links to the contact-centre service alone. */
  disconnect(email: string): void {
    for (const { line } of this.#pbx.centre.links.of(findPerson(this.#pbx, email))) line.cut()
  }

  /** The contact-centre service takes nobody until the answer is called. */
  refuse(): () => void {
    return this.#faults.add({ kind: 'refuse', path: OMNI_SOCKET_PATH })
  }
}
