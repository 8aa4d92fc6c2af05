// How long after a customer's last message the channels still take an answer, and in what form.
import type { Ticket } from '#ui/contactCentre/engine/tickets/ticket.ts'
import { OmniContentType } from '#ui/contactCentre/omni.wire.ts'
import { channelOf } from '#ui/contactCentre/records/channels.ts'
import { t } from '#ui/foundation/internationalisation.ts'
import { OmniChannel } from '#ui/session/omniChannel.wire.ts'

/** After so many days Facebook wants to be told that a person answers. */
const FACEBOOK_MESSAGE_WINDOW_DAYS = 1

/** Why the customer can't be answered any more; empty while they can. */
export function whyTooLate(ticket: Ticket, now: number): string {
  const { replyWindow } = channelOf(ticket.channel)
  if (!replyWindow || !ticket.isLastCustomerMessageOlderThanDays(replyWindow.days, now)) return ''
  return t(replyWindow.text, { timeoutDays: replyWindow.days, timeoutHours: replyWindow.days * 24 })
}

/** What kind of message an answer is sent as. */
export function resolveMessageType(
  ticket: Ticket,
  { isPrivate, hasFiles }: { isPrivate: boolean; hasFiles: boolean },
): OmniContentType {
  const isLate =
    ticket.channel === OmniChannel.FACEBOOK &&
    ticket.isLastCustomerMessageOlderThanDays(FACEBOOK_MESSAGE_WINDOW_DAYS)
  if (isLate && !isPrivate) return OmniContentType.FACEBOOK_TAG
  return hasFiles ? OmniContentType.FILE : OmniContentType.TEXT
}
