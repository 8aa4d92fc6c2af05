// A conversation between a customer and the company, as the contact-centre service keeps it, and as an agent sees it.
import { randomUUID } from 'node:crypto'
import {
  MessageSenderType,
  OmniContentType,
  OmniMessageStatus,
  OmniMessageType,
  OmniTicketStatus,
  type OmniLastMessage,
  type OmniMessageRecord,
  type OmniRoomEventRecord,
  type OmniTicketRecord,
} from '#ui/contactCentre/omni.wire.ts'
import { OmniChannel } from '#ui/session/omniChannel.wire.ts'
import { centreQueues, endpoints } from '../company/contactCentre.ts'

/** Somebody who writes to the company. */
export interface Customer {
  /** A number, an address, or what the channel knows them by. */
  id: string
  name: string
  number?: string
  email?: string
}

/** Its text is as it was written, and a mail's HTML is plain. */
export type Message = OmniMessageRecord & { message: string }

/** Times are in nanoseconds since the epoch, as in messages. */
export interface Conversation {
  readonly id: string
  readonly channel: OmniChannel
  /** The number, page or mailbox to which the customer writes. */
  readonly endpoint: string
  readonly customer: Customer
  queueId: string
  queueEntered: number
  /** An agent's id; empty while it waits for one. */
  assignee: string
  /** Its agent hasn't opened it yet. */
  isPending: boolean
  status: OmniTicketStatus
  subject: string
  description: string
  created: number
  /** 0 while it is open. */
  closed: number
  /** The ids of agents who read along. */
  supervisors: Set<string>
  /** By agent id: the time of the last message that they have seen. */
  seen: Map<string, number>
  /** Oldest first. */
  messages: Message[]
  /** What WhatsApp has renamed: its id by the agent's. */
  renamed: Map<string, string>
}

export type WrittenChannel = keyof typeof endpoints

export interface Beginning {
  channel: WrittenChannel
  customer: Customer
  /** The queue of the channel, unless another is named. */
  queueId?: string | undefined
  endpoint?: string | undefined
}

/** It has no messages yet. */
export function newConversation(beginning: Beginning, created: number): Conversation {
  const { channel, customer, endpoint = endpoints[channel] } = beginning
  const queueId = beginning.queueId ?? centreQueues.find(({ channels }) => channels.includes(channel))?.id
  return {
    id: randomUUID(),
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
    supervisors: new Set(),
    seen: new Map(),
    messages: [],
    renamed: new Map(),
  }
}

/** What somebody writes; a mail has its addresses and its HTML in `metadata`. */
export type Written = Partial<Omit<Message, 'time' | 'type' | 'event'>> & { message: string }

export const newMessage = (written: Written & { from: string }, time: number): Message => ({
  id: randomUUID(),
  time,
  type: OmniMessageType.MESSAGE,
  content_type: written.metadata?.files?.length ? OmniContentType.FILE : OmniContentType.TEXT,
  status: OmniMessageStatus.DELIVERED,
  ...written,
})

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

/** The service's texts are made for HTML. */
export const escapeText = (text: string): string =>
  text.replaceAll(/[&<>"]/g, (character) => `&${characters[character]};`)

export const isEvent = ({ type }: Message): boolean => type === OmniMessageType.EVENT

/** An agent's mail comes from a mailbox. */
export const senderOf = ({ agent, from }: Message): string => agent || from

export const isFromCustomer = (message: Message): boolean =>
  !isEvent(message) &&
  !message.private &&
  senderOf(message) !== MessageSenderType.BOT &&
  !senderOf(message).toUpperCase().startsWith(MessageSenderType.AGENT)

/** A new agent goes on where the last one has stopped. */
const seenUntil = ({ seen }: Conversation, agentId: string): number =>
  seen.get(agentId) ?? Math.max(0, ...seen.values())

export function unreadBy(conversation: Conversation, agentId: string): number {
  const until = seenUntil(conversation, agentId)
  return conversation.messages.filter(
    (message) =>
      message.time > until &&
      !isEvent(message) &&
      ![agentId, MessageSenderType.BOT].includes(senderOf(message)),
  ).length
}

export function lastMessageOf({ messages }: Conversation): { last_message?: OmniLastMessage } {
  const last = messages.findLast((message) => !isEvent(message))
  if (!last) return {}
  const { id, time, type, message, status, survey } = last
  return {
    last_message: {
      id,
      time,
      type,
      from: senderOf(last),
      message: escapeText(message),
      ...(status && { status }),
      ...(survey && { survey }),
    },
  }
}

export const toSeconds = (time: number): number => Math.floor(time / 1e9)

/** As an agent sees it. */
export function toTicket(conversation: Conversation, agentId: string): OmniTicketRecord {
  const { id, customer, channel, messages } = conversation
  const { name, number = '', email = '' } = customer
  return {
    ticket_id: id,
    assignee: conversation.assignee,
    queue_id: conversation.queueId,
    channel,
    endpoint: conversation.endpoint,
    ticket_status: conversation.status,
    creation_time: toSeconds(conversation.created),
    queue_enter_time: toSeconds(conversation.queueEntered),
    customer_id: customer.id,
    customer_name: name,
    channel_user_info: { name: escapeText(name), number, email },
    subject: escapeText(conversation.subject),
    description: escapeText(conversation.description),
    ...lastMessageOf(conversation),
    last_customer_message_timestamp: messages.findLast(isFromCustomer)?.time ?? 0,
    unread_msgs: unreadBy(conversation, agentId),
    supervisor: conversation.supervisors.has(agentId),
    pending: conversation.isPending && conversation.assignee !== '',
  }
}

/** As it stands in a page of messages. */
export function toMessage(message: Message): OmniMessageRecord {
  const { metadata } = message
  const html = metadata?.html
  return {
    ...message,
    message: escapeText(message.message),
    ...(html !== undefined && {
      metadata: { ...metadata, html: Buffer.from(html).toString('base64') },
    }),
  }
}
