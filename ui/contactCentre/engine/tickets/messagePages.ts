// Fetches the messages of a conversation, page by page, and joins them with what has come or was written meanwhile.
import { ask } from '#ui/contactCentre/engine/client/service.ts'
import { readMessage } from '#ui/contactCentre/engine/tickets/messageRecords.ts'
import { markAsSeen } from '#ui/contactCentre/engine/tickets/seenMarks.ts'
import type { Ticket } from '#ui/contactCentre/engine/tickets/ticket.ts'
import type { TicketMessage } from '#ui/contactCentre/engine/tickets/ticketMessage.ts'
import { keepUnsent, unsentOf } from '#ui/contactCentre/engine/tickets/unsent.ts'
import { logger } from '#ui/foundation/logger.ts'

/** A shorter page is the oldest one. */
const CC_MESSAGING_SYNC_LENGTH = 15
/** Of mails, not counting events. */
const CC_EMAIL_SYNC_LENGTH = 5

/** In nanoseconds: how far the clocks of this computer and the service may be apart. */
const CLOCK_TOLERANCE = 60e9

const isOldest = (ticket: Ticket, page: readonly TicketMessage[]): boolean =>
  ticket.isEmail
    ? page.filter(({ isEventMessage }) => !isEventMessage).length < CC_EMAIL_SYNC_LENGTH
    : page.length < CC_MESSAGING_SYNC_LENGTH

/** Also anew, for one that is open: then its messages stay in view. Never rejects. */
export async function loadFirstPage(ticket: Ticket): Promise<void> {
  if (ticket.isSyncing) return
  ticket.isSyncing = !ticket.synced
  const newest = ticket.messages.at(-1)
  try {
    const reply = await ask('get_msg', { ticket_id: ticket.id })
    const page = reply.messages.map(readMessage)
    joinNewest(ticket, page, newest)
    ticket.synced = reply.chat_member === 1
    ticket.allMessagesLoaded ||= isOldest(ticket, page)
    await findWhatToAnswer(ticket)
    markAsSeen(ticket)
  } catch (error) {
    logger.omni.warn('No messages', { ticket: ticket.id, error: String(error) })
  } finally {
    ticket.isSyncing = false
  }
}

/** Rejects when it fails. */
export async function loadOlderMessages(ticket: Ticket): Promise<void> {
  const oldest = ticket.messages[0]
  const reply = await ask('get_msg', {
    ticket_id: ticket.id,
    ...(oldest && { from_msg_id: oldest.id, time: oldest.time }),
  })
  const page = reply.messages.map(readMessage)
  const held = new Set(ticket.messages.map(({ id }) => id))
  ticket.messages = [...page.filter(({ id }) => !held.has(id)), ...ticket.messages]
  ticket.allMessagesLoaded = isOldest(ticket, page)
}

/** The first page may hold nothing but our own messages. */
async function findWhatToAnswer(ticket: Ticket): Promise<void> {
  while (!ticket.lastMessageByType && !ticket.allMessagesLoaded) await loadOlderMessages(ticket)
}

/** @param newest the last message that was held when the page was asked for */
function joinNewest(ticket: Ticket, page: TicketMessage[], newest: TicketMessage | undefined): void {
  const held = ticket.messages
  const heldById = new Map(held.map((message) => [message.id, message]))
  const pageIds = new Set(page.map(({ id }) => id))
  const unsent = dropArrived(ticket.id, page, heldById)

  const overlap = held.findIndex(({ id }) => pageIds.has(id))
  const rest = (messages: TicketMessage[]) =>
    messages.filter(({ id }) => !pageIds.has(id) && !unsent.some((message) => message.id === id))
  // Without a message in common something lies between them and the page, which scrolling then fetches.
  const older = overlap < 0 ? [] : rest(held.slice(0, overlap))
  const cameMeanwhile = rest(newest ? held.slice(held.findIndex(({ id }) => id === newest.id) + 1) : held)
  if (overlap < 0) ticket.allMessagesLoaded = false

  for (const { id, status } of page) {
    const known = heldById.get(id)
    if (known) known.status = status
  }
  ticket.messages = [...older, ...page.map((message) => heldById.get(message.id) ?? message)]
  ticket.messages.push(...unsent, ...cameMeanwhile)
}

/** What was sent into a dying connection may have arrived after all, on WhatsApp under another id. */
function dropArrived(
  ticketId: string,
  page: TicketMessage[],
  held: ReadonlyMap<string, TicketMessage>,
): TicketMessage[] {
  const arrived = page.filter(({ isMyMessage }) => isMyMessage)
  const unsent = unsentOf(ticketId).filter((message) => {
    const at = arrived.findIndex(
      ({ id, message: text, time }) =>
        id === message.id ||
        (!held.has(id) && text === message.message && time > message.time - CLOCK_TOLERANCE),
    )
    if (at >= 0) arrived.splice(at, 1)
    return at < 0
  })
  keepUnsent(ticketId, unsent)
  return unsent
}
