// What the service's events must hold for their takers to rely on it. One that lacks a field is dropped.
import type { OmniEvents, OmniTicketRecord } from '#ui/contactCentre/omni.wire.ts'
import { isRecord } from '#ui/foundation/checks.ts'

/** Any text stands for a text, any number for a number, an empty list for a list. Fields that may be missing are left out. */
type FormOf<Value> = Value extends string
  ? string
  : Value extends readonly unknown[]
    ? []
    : Value extends object
      ? { [Field in keyof Value]?: FormOf<Value[Field]> }
      : Value

const text = ''
const number = 0
const flag = true

const ofTicket = { ticket_id: text }
const ofMessage = { ...ofTicket, message_id: text }
const written = { ...ofTicket, msg_id: text, message: text, from: text }
const named = { id: text, name: text }
const capacity = { current: number, limit: number }

export const ticketForm: FormOf<OmniTicketRecord> = {
  ...ofTicket,
  channel: text,
  ticket_status: text,
  creation_time: number,
  customer_id: text,
}

export const eventForms: { [Name in keyof OmniEvents]: FormOf<OmniEvents[Name]> } = {
  ticket_created: ticketForm,
  add_ticket: ticketForm,
  added_into_ticket: ticketForm,
  ticket_assigned: { ...ofTicket, agent_id: text },
  ticket_closed: ofTicket,
  remove_ticket: ofTicket,
  link_updated: ofTicket,
  contact_changed: { id: text },
  customer_name_changed: { ...ofTicket, customer_name: text },
  supervise_chat_event: { ...ofTicket, supervised: flag, unread_msgs: number },
  removed_from_chat: ofTicket,
  removed_from_pending: ofTicket,
  ticket_status_changed: { ...ofTicket, status: text },
  subject_changed: { ...ofTicket, subject: text },
  description_changed: { ...ofTicket, description: text },
  ticket_transfered: { to_queue_id: text, ticket: ticketForm },

  queue_created: named,
  queue_updated: named,
  queue_deleted: { id: text },
  queue_agents_updated: { id: text },
  queue_conversations: { queue_id: text, waiting: number, assigned: number },
  queue_agent_counters: { queue_id: text, logged_in: number, paused: number },
  queue_working_hours: { queue_id: text, working_hours: flag },
  queue_join: { uid: text, queue: text },
  queue_answer: { uid: text, agent: text },
  queue_left: { uid: text },

  agent_created: named,
  agent_updated: named,
  agent_deleted: { id: text },
  agent_status: { id: text, status: { state: number } },
  agent_conversations: { agent_id: text, capacity, active_conversation: { channel: text, count: number } },
  agent_capacity_event: { agent_id: text, capacity },
  agent_busy: { id: text, busy: flag },

  message_received: written,
  email_received: written,
  message_sent: ofMessage,
  message_delivered: ofMessage,
  message_seen: ofMessage,
  message_failed: ofMessage,
  carbon_copy: written,
  carbon_seen: { ...ofTicket, unread_msgs: number },
  replace_msg_id: { ...ofTicket, old: text, new: text },
  chat_room_event: { ...ofTicket, msg_id: text, info: { name: text } },
  sneak_peek_received: { ...ofTicket, text },
  typing: { ...ofTicket, agent_id: text },

  email_reload: { mailboxes: [] },
  update_channels: {},
  channel_added: { endpoint: text, name: text },
  channel_deleted: { endpoint: text },
  wa_template_deleted: { name: text, endpoints: [] },
}

export function hasForm(value: unknown, form: unknown): boolean {
  if (Array.isArray(form)) return Array.isArray(value)
  if (!isRecord(form)) return typeof value === typeof form
  return isRecord(value) && Object.entries(form).every(([name, part]) => hasForm(value[name], part))
}
