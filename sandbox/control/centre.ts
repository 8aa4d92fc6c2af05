// How tests play the contact centre's customers and agents, and trouble its service.
import {
  OMNI_SOCKET_PATH,
  OmniMessageStatus,
  type OmniEvents,
  type OmniMailFields,
} from '#ui/contactCentre/omni.wire.ts'
import { OmniChannel } from '#ui/session/omniChannel.wire.ts'
import { assign, close, supervise, transfer } from '#sandbox/centre/assignment.ts'
import type { CentreSettings } from '#sandbox/centre/centre.ts'
import {
  htmlOf,
  isAgents,
  type Conversation,
  type Customer,
  type Message,
  type ServedChannel,
  type Written,
} from '#sandbox/centre/conversation.ts'
import { asCustomer, writers } from '#sandbox/centre/demo/customers.ts'
import { madeConversations, type CentreSize } from '#sandbox/centre/demo/made.ts'
import type { DemoMail } from '#sandbox/centre/demo/mails.ts'
import { send } from '#sandbox/centre/dialogue.ts'
import { demoFile } from '#sandbox/centre/files.ts'
import { goOn, leave, peek, receive } from '#sandbox/centre/reception.ts'
import { unreadBy } from '#sandbox/centre/views.ts'
import type { DemoFileName } from '#sandbox/files/demoFiles.ts'
import type { Pbx } from '#sandbox/pbx.ts'
import type { FaultList } from '#sandbox/server/faults.ts'
import { findPerson } from './callers.ts'
import { QueueCallControl } from './queueCalls.ts'

interface Writing {
  /** The id of an open conversation, in which they go on. */
  ticket?: string
  channel?: ServedChannel
  /** Who writes. Somebody with an open conversation in that channel goes on in it. */
  customer?: keyof typeof writers | Customer
  files?: DemoFileName[]
}

interface Mail extends Partial<OmniMailFields>, Pick<Writing, 'ticket' | 'customer' | 'files'> {
  /** One of the demo's mails in place of HTML. */
  demoMail?: DemoMail
  html?: string
}

const HOUR = 3600e9

export class CentreControl extends QueueCallControl {
  readonly #pbx: Pbx
  readonly #faults: FaultList

  constructor(pbx: Pbx, faults: FaultList) {
    super(pbx)
    this.#pbx = pbx
    this.#faults = faults
  }

  /** Before anybody signs in: no conversations, open or ended, or so many open ones, in place of the demo's. */
  startWith(conversations: 'nothing' | CentreSize): void {
    const { centre } = this.#pbx
    centre.archive.startWith([])
    centre.conversations.clear()
    if (conversations === 'nothing') return
    for (const one of madeConversations(conversations)) centre.conversations.set(one.id, one)
  }

  /** A customer writes, Helga in the live chat unless somebody else is named. Gives the conversation's id. */
  write(message: string, { ticket, channel = OmniChannel.LIVECHAT, customer, files }: Writing = {}): string {
    return this.#receive(channel, { ticket, customer }, { message, ...withFiles(files) })
  }

  /** As `write`; in a conversation that goes on, anybody may write. */
  mail(message: string, { ticket, customer, files, demoMail, ...fields }: Mail = {}): string {
    const metadata = { ...fields, ...withFiles(files).metadata }
    const written = { message, metadata, ...(demoMail && { demoMail }) }
    return this.#receive(OmniChannel.EMAIL, { ticket, customer }, written)
  }

  /** The customer types that, and doesn't send it. */
  peek(ticket: string, typed: string): void {
    peek(this.#pbx.centre, this.conversation(ticket), typed)
  }

  /** The customer closes the live chat's window. */
  leave(ticket: string): void {
    leave(this.#pbx.centre, this.conversation(ticket))
  }

  /** So many customers write into a queue, one after another, each for the first time. */
  fill(queueId: string, count: number): string[] {
    const channel = this.#pbx.centre.findQueue(queueId)?.channels[0] as ServedChannel | undefined
    if (!channel) throw new Error(`There is no queue ${queueId}`)
    return Array.from({ length: count }, (_, at) => {
      const customer = { id: `customer ${at + 1} of ${queueId}`, name: `Customer ${at + 1}` }
      return receive(this.#pbx.centre, { channel, customer, queueId }, { message: `Question ${at + 1}` }).id
    })
  }

  /** Acts as an agent who isn't signed in, or who acts from elsewhere. */
  agent(number: string) {
    const { centre } = this.#pbx
    const agent = centre.agents.find(`Agent/${number}`)
    if (!agent) throw new Error(`There is no agent ${number}`)
    const { id } = agent
    return {
      login: (extension?: string) => centre.agents.login(agent, extension),
      pause: (reason?: string) => centre.agents.pause(agent, reason),
      resume: () => centre.agents.resume(agent),
      logoff: () => centre.agents.logoff(agent),
      pick: (ticket: string) => assign(centre, this.conversation(ticket), id),
      reply: (ticket: string, message: string, more: Partial<Written> = {}) =>
        send(centre, this.conversation(ticket), id, { message, ...more }),
      /** In the live chat, the first call asks the customer a question, and the second one closes. */
      close: (ticket: string) => close(centre, this.conversation(ticket), id),
      transfer: (ticket: string, queueId: string, toNumber?: string) =>
        transfer(centre, this.conversation(ticket), id, queueId, toNumber && `Agent/${toNumber}`),
      supervise: (ticket: string) => supervise(centre, this.conversation(ticket), id),
      unread: (ticket: string) => unreadBy(this.conversation(ticket), id),
    }
  }

  /** As the server has it, open or ended. */
  conversation(id: string): Conversation {
    const { conversations, archive } = this.#pbx.centre
    const conversation = conversations.get(id) ?? archive.find(id)
    if (!conversation) throw new Error(`There is no conversation ${id}`)
    return conversation
  }

  /** The messages that have left for the customer, oldest first; with an address only the mails that went there. */
  received(ticket: string, address?: string): (Message & { html: string })[] {
    return this.conversation(ticket)
      .messages.filter((message) => isAgents(message) && !message.private)
      .filter(({ status }) => status !== OmniMessageStatus.FAILED)
      .filter(({ metadata: { to = [], cc = [], bcc = [] } = {} }) =>
        address ? [...to, ...cc, ...bcc].includes(address) : true,
      )
      .map((message) => ({ ...message, html: htmlOf(message) ?? '' }))
  }

  /** Moves all that happened in a conversation so many hours back. Agents see it from their next login on. */
  age(ticket: string, hours: number): void {
    const conversation = this.conversation(ticket)
    const shift = hours * HOUR
    conversation.created -= shift
    conversation.queueEntered -= shift
    for (const message of conversation.messages) message.time -= shift
    for (const [id, time] of conversation.seen) conversation.seen.set(id, time - shift)
  }

  set(change: Partial<Omit<CentreSettings, 'uploads'>>): void {
    const { centre } = this.#pbx
    Object.assign(centre.settings, change)
    const { isOpen: working_hours } = change
    if (working_hours !== undefined)
      for (const { id } of centre.queues) centre.tell('queue_working_hours', { queue_id: id, working_hours })
  }

  /** An agent's upload of that name stands still until the function that this gives is called. */
  holdUpload(name: string): () => void {
    return this.#trouble(name, 'held')
  }

  /** Uploads of that name fail until the function that this gives is called. */
  failUpload(name: string): () => void {
    return this.#trouble(name, 'failing')
  }

  /** A WhatsApp number takes no templates, and gives none up, until the function that this gives is called. */
  refuseTemplates(endpoint: string): () => void {
    const { refusing } = this.#pbx.centre.templates
    refusing.add(endpoint)
    return () => void refusing.delete(endpoint)
  }

  /** Sends an event to everybody who is logged in to the service, or to one of them. */
  push<Name extends keyof OmniEvents>(event: Name, payload: OmniEvents[Name], email?: string): void {
    this.#pbx.centre.tell(event, payload, ({ person }) => !email || person.email === email)
  }

  /** Cuts a person's links to the contact-centre service alone. */
  disconnect(email: string): void {
    for (const { line } of this.#pbx.centre.links.of(findPerson(this.#pbx, email))) line.cut()
  }

  /** The contact-centre service takes nobody until the function that this gives is called. */
  refuse(): () => void {
    return this.#faults.add({ kind: 'refuse', path: OMNI_SOCKET_PATH })
  }

  #trouble(name: string, trouble: 'held' | 'failing'): () => void {
    const { uploads } = this.#pbx.centre.settings
    uploads.set(name, trouble)
    return () => void uploads.delete(name)
  }

  #receive(
    channel: ServedChannel,
    { ticket, customer = 'helga' }: Pick<Writing, 'ticket' | 'customer'>,
    written: Written,
  ): string {
    const { centre } = this.#pbx
    if (!ticket) {
      const who = typeof customer === 'string' ? asCustomer(writers[customer], channel) : customer
      return receive(centre, { channel, customer: who }, written).id
    }
    goOn(centre, this.conversation(ticket), written)
    return ticket
  }
}

const withFiles = (names: DemoFileName[] = []): Pick<Written, 'metadata'> =>
  names.length > 0 ? { metadata: { files: names.map(demoFile) } } : {}
