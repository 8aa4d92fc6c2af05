// A conversation as its agents see it.
import {
  MessageSenderType,
  type OmniLastMessage,
  type OmniMessageRecord,
  type OmniTicketRecord,
} from '#ui/contactCentre/omni.wire.ts'
import {
  escapeText,
  htmlOf,
  isCustomers,
  isEvent,
  senderOf,
  type Conversation,
  type Message,
} from './conversation.ts'

/** The path below which customers' pictures lie. */
export const CUSTOMER_PICTURES = '/customers/'

export const toSeconds = (time: number): number => Math.floor(time / 1e9)

/** Up to which time an agent has seen the messages. A new agent goes on where the last one has stopped. */
const seenUntil = ({ seen }: Conversation, agentId: string): number =>
  seen.get(agentId) ?? Math.max(0, ...seen.values())

export function unreadBy(conversation: Conversation, agentId: string): number {
  const until = seenUntil(conversation, agentId)
  const isNews = (message: Message) => !isEvent(message) && message.from !== MessageSenderType.BOT
  return conversation.messages.filter(
    (message) => message.time > until && isNews(message) && senderOf(message) !== agentId,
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

export function toTicket(conversation: Conversation, agentId: string): OmniTicketRecord {
  const { id, customer, channel, messages } = conversation
  const { name, number = '', email = '', picture } = customer
  const avatar_url = picture && URL.canParse(picture) ? picture : picture && CUSTOMER_PICTURES + picture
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
    channel_user_info: { name: escapeText(name), number, email, ...(avatar_url && { avatar_url }) },
    subject: escapeText(conversation.subject),
    description: escapeText(conversation.description),
    ...lastMessageOf(conversation),
    last_customer_message_timestamp: messages.findLast(isCustomers)?.time ?? 0,
    unread_msgs: unreadBy(conversation, agentId),
    supervisor: conversation.supervisors.has(agentId),
    pending: conversation.isPending,
  }
}

/** The message as it stands in a page of messages. */
export function toMessage(message: Message): OmniMessageRecord {
  const { demoMail: _, metadata, ...record } = message
  const html = htmlOf(message)
  return {
    ...record,
    message: escapeText(message.message),
    ...(metadata && { metadata }),
    ...(html !== undefined && { metadata: { ...metadata, html: Buffer.from(html).toString('base64') } }),
  }
}
