// A conversation between a customer and the company, as the contact-centre service keeps it.
import { randomUUID } from 'node:crypto'
import {
  MessageSenderType,
  OmniContentType,
  OmniMessageStatus,
  OmniMessageType,
  OmniTicketStatus,
  type OmniMessageRecord,
  type OmniRoomEventRecord,
} from '#ui/contactCentre/omni.wire.ts'
import { OmniChannel } from '#ui/session/omniChannel.wire.ts'
import { centreQueues, endpoints } from '#sandbox/company/contactCentre.ts'
import { demoMails, type DemoMail } from './demo/mails.ts'

/** Somebody who writes to the company. */
export interface Customer {
  /** A number, an address, or what the channel knows them by. */
  id: string
  name: string
  number?: string
  email?: string
  /** A file of the demo, or an address elsewhere. */
  picture?: string
}

/** A message as it is kept: its text isn't escaped, and a mail's HTML isn't encoded. */
export type Message = OmniMessageRecord & {
  message: string
  /** The name of a demo mail, in place of HTML of the message's own. */
  demoMail?: DemoMail
}

/** Times are in nanoseconds since the epoch, as in messages. */
export interface Conversation {
  readonly id: string
  readonly channel: OmniChannel
  /** The number, page or mailbox to which the customer writes. */
  readonly endpoint: string
  readonly customer: Customer
  queueId: string
  queueEntered: number
  /** The id of the agent who has the conversation; empty while it waits for one. */
  assignee: string
  /** Whether its agent hasn't opened it yet. */
  isPending: boolean
  status: OmniTicketStatus
  subject: string
  description: string
  created: number
  /** When the conversation ended; 0 while it is open. */
  closed: number
  /** Who has closed it, and empty before that. The customer may still have a question to answer. */
  closer: string
  /** The customer's rating, from 1 to 5; 0 for none. */
  rating: number
  /** The ids of agents who read along. */
  supervisors: Set<string>
  /** By agent id: the time of the last message that they have seen. */
  seen: Map<string, number>
  /** Oldest first. */
  messages: Message[]
  /** WhatsApp gives messages ids of its own; these are they, by the ids that the agents' programs gave. */
  renamed: Map<string, string>
  /** When an agent took the call, if this was a phone call. */
  answered?: number
  /** What the recording of a call holds, if there is one. */
  recording?: 'speech' | 'empty' | 'damaged'
}

/** A channel in which customers can write: the company has an address in each. */
export type ServedChannel = keyof typeof endpoints

export interface Beginning {
  channel: ServedChannel
  customer: Customer
  /** The queue of the channel, unless another is named. */
  queueId?: string
  endpoint?: string
}

/** Makes a conversation without messages. */
export function newConversation(beginning: Beginning, created: number): Conversation {
  const { channel, customer, endpoint = endpoints[channel] } = beginning
  const queueId = beginning.queueId ?? centreQueues.find(({ channels }) => channels.includes(channel))?.id
  return {
    id: randomUUID().slice(0, 8),
    channel,
    endpoint,
    customer,
    queueId: queueId ?? '',
    queueEntered: created,
    assignee: '',
    isPending: false,
    status: OmniTicketStatus.OPEN,
    subject: '',
    description: '',
    created,
    closed: 0,
    closer: '',
    rating: 0,
    supervisors: new Set(),
    seen: new Map(),
    messages: [],
    renamed: new Map(),
  }
}

export type Written = Partial<Omit<Message, 'time' | 'type' | 'event' | 'from' | 'agent'>> & {
  message: string
}

/**
 * A message of the agent, or of the customer if no agent is given. A mail's addresses are the usual ones, unless others
 * are named.
 */
export function newMessage(
  { channel, customer, endpoint, subject }: Conversation,
  agentId: string,
  { metadata, ...written }: Written,
  time: number,
): Message {
  const isMail = channel === OmniChannel.EMAIL
  const [from, to] = agentId ? [endpoint, customer.id] : [customer.id, endpoint]
  const html = `<p>${escapeText(written.message)}</p>`
  const mail = isMail && { from, to: [to], cc: [], bcc: [], subject, in_reply_to: '', html }
  return {
    id: randomUUID(),
    time,
    type: OmniMessageType.MESSAGE,
    content_type: metadata?.files?.length ? OmniContentType.FILE : OmniContentType.TEXT,
    status: OmniMessageStatus.DELIVERED,
    from: isMail ? (metadata?.from ?? from) : agentId || customer.id,
    ...(isMail && agentId && { agent: agentId }),
    ...written,
    ...((mail || metadata) && { metadata: { ...mail, ...metadata } }),
  }
}

export const newEvent = (event: OmniRoomEventRecord, time: number): Message => ({
  id: randomUUID(),
  time,
  type: OmniMessageType.EVENT,
  content_type: OmniContentType.EVENT,
  from: '',
  message: '',
  event,
})

const characters: Readonly<Record<string, string>> = { '&': 'amp', '<': 'lt', '>': 'gt', '"': 'quot' }

/** Escapes a text, since the service gives all texts ready for HTML. */
export const escapeText = (text: string): string =>
  text.replaceAll(/[&<>"]/g, (character) => `&${characters[character]};`)

export const htmlOf = ({ demoMail, metadata }: Message): string | undefined =>
  demoMail ? demoMails[demoMail]() : metadata?.html

export const isEvent = ({ type }: Message): boolean => type === OmniMessageType.EVENT

/** Who has written a message. An agent's mail comes from a mailbox, so the agent is noted beside it. */
export const senderOf = ({ agent, from }: Message): string => agent || from

export const isAgents = (message: Message): boolean =>
  senderOf(message).toUpperCase().startsWith(MessageSenderType.AGENT)

export const isCustomers = (message: Message): boolean =>
  !isEvent(message) && !isAgents(message) && message.from !== MessageSenderType.BOT
