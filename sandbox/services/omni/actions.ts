// What agents ask of the contact-centre service over its socket.
import { z } from 'zod'
import {
  OmniContentType,
  OmniMessageStatus,
  OmniServerError,
  OmniTicketStatus,
  type OmniActions,
  type OmniFileRecord,
  type OmniLoginReply,
} from '#ui/contactCentre/omni.wire.ts'
import { OmniChannel } from '#ui/session/omniChannel.wire.ts'
import { assign } from '../../centre/assignment.ts'
import type { Centre, OmniLink } from '../../centre/centre.ts'
import { isEvent, isFromCustomer, toMessage, toTicket, unreadBy } from '../../centre/conversation.ts'
import type { Conversation } from '../../centre/conversation.ts'
import { send } from '../../centre/dialogue.ts'
import { describeAgent, describeQueue } from '../../centre/overview.ts'
import { endpointNames, mailboxes } from '../../company/contactCentre.ts'
import { Refusal } from '../service.ts'

const PAGE = 15
/** Events don't count. */
const MAILS_IN_PAGE = 5

const text = z.string().max(100_000)
const ofTicket = z.object({ ticket_id: text })
const file = z.object({
  id: text,
  type: z.enum(['image', 'gif', 'video', 'audio', 'pdf', 'other']),
  mime_type: text,
  name: text,
  size: z.number(),
  dimensions: text,
  thumbnail: text,
  thumb_dim: text,
  thumb_size: z.number(),
  duration: z.number(),
}) satisfies z.ZodType<OmniFileRecord>

const pageRequest = ofTicket.extend({ from_msg_id: text.optional() })
const messageRequest = ofTicket.extend({
  msg_id: text.min(1),
  message: text,
  type: z.enum(OmniContentType),
  private: z.boolean(),
  files: z.array(file),
})

export function describeCentre(centre: Centre, link: OmniLink): OmniLoginReply {
  return {
    agents: centre.agents.all.map((agent) => describeAgent(centre, agent)),
    queues: centre.queues.map((queue) => describeQueue(centre, queue)),
    tickets: centre.open
      .filter((conversation) => centre.sees(link, conversation))
      .map((conversation) => toTicket(conversation, link.agent.id)),
    service_ready: true,
    ticket_statuses: Object.values(OmniTicketStatus).map((id) => ({ id })),
    channels: endpointNames,
    mailboxes,
  }
}

type Answers = {
  [Action in keyof OmniActions]?: (payload: unknown, link: OmniLink) => OmniActions[Action][1]
}

export function answersOf(centre: Centre): Answers {
  const find = (payload: unknown, link: OmniLink): Conversation => {
    const conversation = centre.conversations.get(ofTicket.parse(payload).ticket_id)
    if (!conversation || !centre.sees(link, conversation))
      throw new Refusal(OmniServerError.INVALID_TICKET_ID, 'No such conversation')
    return conversation
  }
  /** Only for who takes part. */
  const enter = (payload: unknown, link: OmniLink): Conversation => {
    const conversation = find(payload, link)
    if (!centre.takesPart(link.agent.id, conversation))
      throw new Refusal(OmniServerError.PERMISSION_DENIED, 'Not your conversation')
    return conversation
  }
  const isOwnOther = (own: OmniLink) => (link: OmniLink) => link !== own && link.agent === own.agent

  return {
    get_msg(payload, link) {
      const conversation = find(payload, link)
      const { from_msg_id } = pageRequest.parse(payload)
      const { id, messages, channel } = conversation
      const end = from_msg_id ? messages.findIndex((message) => message.id === from_msg_id) : messages.length
      let start = Math.max(0, end - PAGE)
      if (channel === OmniChannel.EMAIL) {
        const mails = messages.slice(0, Math.max(0, end)).filter((message) => !isEvent(message))
        const first = mails.at(-MAILS_IN_PAGE)
        start = first ? messages.indexOf(first) : 0
      }
      return {
        ticket_id: id,
        chat_member: centre.takesPart(link.agent.id, conversation) ? 1 : 0,
        messages: messages.slice(start, Math.max(0, end)).map(toMessage),
      }
    },

    send_msg(payload, link) {
      const conversation = enter(payload, link)
      const request = messageRequest.parse(payload)
      const { msg_id: id, message, type, private: isPrivate, files } = request
      // Sent again because its answer was lost.
      if (conversation.renamed.has(id) || conversation.messages.some((known) => known.id === id)) return {}
      const written = {
        id,
        message,
        content_type: type,
        private: isPrivate,
        ...(files.length && { metadata: { files } }),
      }
      send(centre, conversation, link.agent.id, written, link)
      return {}
    },

    msg_seen(payload, link) {
      const conversation = enter(payload, link)
      const { message_id } = z.object({ message_id: text }).parse(payload)
      const { id: ticket_id, messages, seen, assignee } = conversation
      const last = messages.find(({ id }) => id === message_id)
      if (!last) return {}
      seen.set(link.agent.id, Math.max(last.time, seen.get(link.agent.id) ?? 0))
      if (assignee === link.agent.id) {
        conversation.isPending = false
        for (const message of messages)
          if (message.time <= last.time && isFromCustomer(message)) message.status = OmniMessageStatus.SEEN
      }
      const unread_msgs = unreadBy(conversation, link.agent.id)
      centre.tell('carbon_seen', { ticket_id, unread_msgs }, isOwnOther(link))
      return {}
    },

    pick_chat(payload, link) {
      const conversation = find(payload, link)
      if (conversation.assignee)
        throw new Refusal(OmniServerError.TICKET_ALREADY_ASSIGNED, 'Somebody has it already')
      assign(centre, conversation, link.agent.id)
      return {}
    },
  }
}
