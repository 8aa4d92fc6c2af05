// The ended conversations. Those of the demo's last year are made up when somebody first asks for them, the same in
// every run, so that no record of the PBX has to hold them.
import { OmniTicketStatus } from '#ui/contactCentre/omni.wire.ts'
import { OmniChannel } from '#ui/session/omniChannel.wire.ts'
import { customers } from '#sandbox/company/outsiders.ts'
import type { CentreCall } from './calls.ts'
import type { Centre } from './centre.ts'
import { newConversation, type Conversation } from './conversation.ts'
import { pastConversations } from './demo/past.ts'

const NANOSECONDS = 1e6

export class Archive {
  readonly #centre: Centre
  #conversations: Conversation[] | undefined

  constructor(centre: Centre) {
    this.#centre = centre
  }

  /** All ended conversations in the order in which they ended, with the phone calls of queues. */
  get all(): Conversation[] {
    const calls = this.#centre.calls.all.filter(({ ended, group }) => ended && this.#centre.findQueue(group))
    return [...this.#own, ...calls.map((call) => this.#describe(call))].sort((a, b) => a.closed - b.closed)
  }

  get #own(): Conversation[] {
    return (this.#conversations ??= pastConversations())
  }

  add(conversation: Conversation): void {
    this.#own.push(conversation)
  }

  find(id: string): Conversation | undefined {
    return this.all.find((conversation) => conversation.id === id)
  }

  /** Replaces the demo's conversations. */
  startWith(conversations: Conversation[]): void {
    this.#conversations = conversations
  }

  #describe(call: CentreCall): Conversation {
    const { uid: id, caller, group: queueId, joined, answered, ended = 0, agent: assignee = '' } = call
    const known = Object.values(customers).find(({ number }) => number === caller.number)
    const customer = { id: caller.number || 'anonymous', name: known?.name ?? caller.name }
    const { subject = '', notes = '' } = this.#centre.callNotes.get(call.cdrUid ?? '') ?? {}
    return {
      ...newConversation({ channel: OmniChannel.VOICE, customer, queueId }, joined * NANOSECONDS),
      id,
      subject,
      description: notes,
      assignee,
      closer: assignee,
      status: OmniTicketStatus.CLOSED,
      closed: ended * NANOSECONDS,
      ...(answered && { answered: answered * NANOSECONDS, recording: 'speech' }),
    }
  }
}
