// Fetches the messages of a conversation, page by page, and joins them with what has come or was written meanwhile.
import { ask } from '#ui/contactCentre/engine/client/service.ts'
import { forgetUntaken, renamedIds, replacedIds } from '#ui/contactCentre/engine/tickets/keptMessages.ts'
import { readMessage } from '#ui/contactCentre/engine/tickets/messageRecords.ts'
import { markAsSeen } from '#ui/contactCentre/engine/tickets/seenMarks.ts'
import type { Ticket } from '#ui/contactCentre/engine/tickets/ticket.ts'
import type { TicketMessage } from '#ui/contactCentre/engine/tickets/ticketMessage.ts'
import { OmniChannel } from '#ui/session/omniChannel.wire.ts'
import { logger } from '#ui/foundation/logger.ts'

/** A shorter page is the oldest one. */
const CC_MESSAGING_SYNC_LENGTH = 15
/** Of mails, not counting events. */
const CC_EMAIL_SYNC_LENGTH = 5

const isOldest = (ticket: Ticket, page: readonly TicketMessage[]): boolean =>
  ticket.isEmail
    ? page.filter(({ isEventMessage }) => !isEventMessage).length < CC_EMAIL_SYNC_LENGTH
    : page.length < CC_MESSAGING_SYNC_LENGTH

function withoutReplaced(page: readonly TicketMessage[]): TicketMessage[] {
  const replaced = new Set(replacedIds())
  return page.filter(({ id }) => !replaced.has(id))
}

/** Also anew, for one that is open: then its messages stay in view. Never rejects. */
export async function loadFirstPage(ticket: Ticket): Promise<void> {
  if (ticket.isSyncing) return
  ticket.isSyncing = !ticket.synced
  const before = new Set(ticket.messages)
  try {
    const reply = await ask('get_msg', { ticket_id: ticket.id })
    const page = (reply.messages ?? []).map(readMessage)
    joinNewest(ticket, withoutReplaced(page), before)
    ticket.synced = Boolean(reply.chat_member)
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
  const [first] = ticket.messages
  const oldest = ticket.messages.find(({ isTaken }) => isTaken)
  const reply = await ask('get_msg', {
    ticket_id: ticket.id,
    ...(oldest && { from_msg_id: oldest.id, time: oldest.time }),
  })
  // Another page has come before it.
  if (ticket.messages[0] !== first) return
  const page = (reply.messages ?? []).map(readMessage)
  ticket.messages.unshift(...withoutReplaced(page))
  ticket.allMessagesLoaded = isOldest(ticket, page)
}

/** The first page may hold nothing but our own messages. */
async function findWhatToAnswer(ticket: Ticket): Promise<void> {
  while (!ticket.lastMessageByType && !ticket.allMessagesLoaded) await loadOlderMessages(ticket)
}

/** @param before what was held when the page was asked for: the rest has come or was written meanwhile */
function joinNewest(ticket: Ticket, page: TicketMessage[], before: ReadonlySet<TicketMessage>): void {
  const held = ticket.messages
  const heldById = new Map(held.map((message) => [message.id, message]))
  for (const { id, status, time } of page) {
    const known = heldById.get(id)
    if (known) Object.assign(known, { status, time, isTaken: true })
  }
  const pageIds = new Set(page.map(({ id }) => id))
  const overlap = held.findIndex((message) => before.has(message) && pageIds.has(message.id))
  // Without a message in common something lies between them and the page, which scrolling then fetches.
  if (overlap < 0) ticket.allMessagesLoaded = false

  const untaken = findUntaken(ticket, page, heldById)
  const later = held
    .slice(Math.max(overlap, 0))
    .filter((message) => !pageIds.has(message.id) && (!before.has(message) || untaken.has(message)))
  ticket.messages = [
    ...held.slice(0, Math.max(overlap, 0)),
    ...page.map((message) => heldById.get(message.id) ?? message),
    ...later,
  ]
  forgetUntaken(({ ticketId, id }) => ticketId === ticket.id && (ticket.getMessageById(id)?.isTaken ?? true))
}

const contentOf = ({ message, files }: TicketMessage) =>
  [message, ...files.map(({ name }) => name)].join('\n')

/** Between this computer's clock and the service's, with the way that a message takes. */
const CLOCK_DIFFERENCE = 300e9

/** What was sent into a dying connection may have arrived after all. On WhatsApp it has another id then, and only its words tell. */
function findUntaken(
  { channel, messages: held }: Ticket,
  page: readonly TicketMessage[],
  heldById: ReadonlyMap<string, TicketMessage>,
): ReadonlySet<TicketMessage> {
  const others = new Set([...heldById.keys(), ...renamedIds()])
  const arrived = page.filter(({ id, isMyMessage }) => isMyMessage && !others.has(id))
  const doubtful = held.filter(({ isTaken, isFailed }) => isFailed && !isTaken)
  return new Set(
    held.filter((message) => {
      // The service lists it, on this page or on an older one.
      if (message.isTaken) return false
      if (!message.isFailed) return message.isSending
      if (channel !== OmniChannel.WHATSAPP) return true
      // The same words may stand further up, where nothing of this one can be.
      const former = held.slice(0, held.indexOf(message)).findLast(({ isTaken }) => isTaken)
      const since = former?.time ?? message.writtenAfter ?? message.time - CLOCK_DIFFERENCE
      const isAlike = (other: TicketMessage) => contentOf(other) === contentOf(message)
      // Of several with the same words nobody can tell which have arrived, and what goes again under its id counts once.
      return (
        arrived.filter((one) => one.time > since && isAlike(one)).length < doubtful.filter(isAlike).length
      )
    }),
  )
}
