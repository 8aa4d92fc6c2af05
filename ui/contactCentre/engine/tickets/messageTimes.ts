// When a message was written, in nanoseconds. Pages bring the service's time, and this computer's clock may be slow.
import type { Ticket } from '#ui/contactCentre/engine/tickets/ticket.ts'
import { serverNow } from '#ui/foundation/time/serverNow.ts'

/** Times in nanoseconds are such large numbers that they can't tell apart much less than this. */
const MICROSECOND = 1000

/** Now, or just after the last message: the newest has to be the latest. */
export const timeAfter = (ticket: Ticket | undefined): number =>
  Math.max(serverNow() * 1e6, (ticket?.messages.at(-1)?.time ?? 0) + MICROSECOND)

/** The time is rounded, or one in eight would be a millisecond early. */
export const toMilliseconds = (time: number): number => Math.round(time / 1e6)
