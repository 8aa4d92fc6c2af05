// A past conversation of a customer, whoever remembers it: the contact book or the contact centre.
import type { TicketMessage } from '#ui/contactCentre/engine/tickets/ticketMessage.ts'
import type { OmniChannel } from '#ui/session/omniChannel.wire.ts'

export const TicketDirectionEnum = { INBOUND: 'inbound', OUTBOUND: 'outbound' } as const
export type TicketDirectionEnum = (typeof TicketDirectionEnum)[keyof typeof TicketDirectionEnum]

export interface HistoryTicket {
  ticketId: string
  channel: OmniChannel
  /** In seconds since the epoch, as all times here. */
  creationTime: number
  /** 0 for one that is still open. */
  closedTime: number
  duration: number
  subject: string
  /** The notes. */
  description: string
  /** The agent's id. */
  agent: string
  agentName: string
  direction: TicketDirectionEnum
  answered: boolean
  /** The extension; only calls have one. */
  ext: string
  queueId: string
  queueName: string
  hasRecording: boolean
  /** Empty until the archive was asked. */
  messages: TicketMessage[]
  hasMoreMessages: boolean
}

/** Newest first. */
export interface HistoryPage {
  tickets: HistoryTicket[]
  hasMore: boolean
}

export const ConversationHistoryLoadMode = {
  INITIAL_LOAD: 'initial_load',
  /** Fetches newer entries than those that are held. */
  REFRESH: 'refresh',
  LOAD_MORE: 'load_more',
  SEARCH: 'search',
} as const
export type ConversationHistoryLoadMode =
  (typeof ConversationHistoryLoadMode)[keyof typeof ConversationHistoryLoadMode]

/** What is held, with one more page that was fetched in this mode. */
export function joinHistory(
  held: HistoryPage,
  page: HistoryPage,
  mode: ConversationHistoryLoadMode,
): HistoryPage {
  const { REFRESH, LOAD_MORE } = ConversationHistoryLoadMode
  if (mode !== REFRESH && mode !== LOAD_MORE) return page
  const known = new Set(held.tickets.map(({ ticketId }) => ticketId))
  const others = page.tickets.filter(({ ticketId }) => !known.has(ticketId))
  return mode === REFRESH
    ? { tickets: [...others, ...held.tickets], hasMore: held.hasMore }
    : { tickets: [...held.tickets, ...others], hasMore: page.hasMore }
}
