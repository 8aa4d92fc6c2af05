// What the service's events must hold to be about something. The rest may be missing or null where it is empty, and takers
// read it so.
import type { OmniEvents, OmniTicketRecord } from '#ui/contactCentre/omni.wire.ts'
import { isRecord } from '#ui/foundation/checks.ts'

/** Each field named here must be a text, or a record with fields of its own. */
type FormOf<Value> = { readonly [Field in keyof Value]?: '' | FormOf<Value[Field]> }

const text = ''
const ofTicket = { ticket_id: text } as const
const ofMessage = { ticket_id: text, message_id: text } as const
const written = { ticket_id: text, msg_id: text } as const
const byId = { id: text } as const
const byUid = { uid: text } as const
const ofQueue = { queue_id: text } as const
const ofAgent = { agent_id: text } as const

const ticketForm: FormOf<OmniTicketRecord> = { ticket_id: text, channel: text }

export const eventForms: { [Name in keyof OmniEvents]: FormOf<OmniEvents[Name]> } = {
  ticket_created: ticketForm,
  add_ticket: ticketForm,
  added_into_ticket: ticketForm,
  ticket_assigned: { ticket_id: text, agent_id: text },
  ticket_closed: ofTicket,
  remove_ticket: ofTicket,
  link_updated: ofTicket,
  contact_changed: byId,
  customer_name_changed: ofTicket,
  supervise_chat_event: ofTicket,
  removed_from_chat: ofTicket,
  removed_from_pending: ofTicket,
  ticket_status_changed: { ticket_id: text, status: text },
  subject_changed: ofTicket,
  description_changed: ofTicket,
  ticket_transfered: {},

  queue_created: byId,
  queue_updated: byId,
  queue_deleted: byId,
  queue_agents_updated: byId,
  queue_conversations: ofQueue,
  queue_agent_counters: ofQueue,
  queue_working_hours: ofQueue,
  queue_join: { uid: text, queue: text },
  queue_answer: byUid,
  queue_left: byUid,

  agent_created: byId,
  agent_updated: byId,
  agent_deleted: byId,
  agent_status: { id: text, status: {} },
  agent_conversations: { agent_id: text, active_conversation: { channel: text } },
  agent_capacity_event: ofAgent,
  agent_busy: byId,

  message_received: written,
  email_received: written,
  message_sent: ofMessage,
  message_delivered: ofMessage,
  message_seen: ofMessage,
  message_failed: ofMessage,
  carbon_copy: written,
  carbon_seen: ofTicket,
  replace_msg_id: { ticket_id: text, old: text, new: text },
  chat_room_event: { ticket_id: text, msg_id: text, info: {} },
  sneak_peek_received: ofTicket,
  typing: { ticket_id: text, agent_id: text },

  email_reload: {},
  update_channels: {},
  channel_added: { endpoint: text },
  channel_deleted: { endpoint: text },
  wa_template_deleted: { name: text },
}

export function hasForm(value: unknown, form: object): boolean {
  return (
    isRecord(value) &&
    Object.entries(form).every(([name, part]: [string, string | object]) =>
      typeof part === 'string' ? typeof value[name] === 'string' : hasForm(value[name], part),
    )
  )
}
