// How long after a customer's last message the channels still take an answer, and in what form.
import type { Ticket } from '#ui/contactCentre/engine/tickets/ticket.ts'
import { OmniContentType } from '#ui/contactCentre/omni.wire.ts'
import { t } from '#ui/foundation/internationalisation.ts'
import { OmniChannel } from '#ui/session/omniChannel.wire.ts'

const FACEBOOK_TIMEOUT_DAYS = 7
/** After so many Facebook wants to be told that a person answers. */
const FACEBOOK_MESSAGE_WINDOW_DAYS = 1
const WHATSAPP_TIMEOUT_DAYS = 1

/** Why the customer can't be answered any more; empty while they can. */
export function whyTooLate(ticket: Ticket, now: number): string {
  const isOver = (channel: OmniChannel, days: number) =>
    ticket.channel === channel && ticket.isLastCustomerMessageOlderThanDays(days, now)
  if (isOver(OmniChannel.FACEBOOK, FACEBOOK_TIMEOUT_DAYS))
    return t('messaging.facebook.timeout', { timeoutDays: FACEBOOK_TIMEOUT_DAYS })
  if (isOver(OmniChannel.WHATSAPP, WHATSAPP_TIMEOUT_DAYS))
    return t('messaging.whatsapp.timeout', { timeoutHours: WHATSAPP_TIMEOUT_DAYS * 24 })
  return ''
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
