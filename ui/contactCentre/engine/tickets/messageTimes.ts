// When a message was written, in nanoseconds. Pages bring the service's time, and this computer's clock may be slow.
import type { Ticket } from '#ui/contactCentre/engine/tickets/ticket.ts'
import { serverNow } from '#ui/foundation/time/serverNow.ts'

/** The least that a number of this size can still tell apart. */
const MICROSECOND = 1000

/** Now, or just after the last message: the newest has to be the latest. */
export const timeAfter = (ticket: Ticket | undefined): number =>
  Math.max(serverNow() * 1e6, (ticket?.messages.at(-1)?.time ?? 0) + MICROSECOND)

/** Rounded, or one in eight would be a millisecond early. */
export const toMilliseconds = (time: number): number => Math.round(time / 1e6)
