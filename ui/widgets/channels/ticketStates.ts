// What state a conversation with a customer is in, as lists and tables name it.
import type { OmniTicketStatus } from '#ui/contactCentre/omni.wire.ts'
import { t } from '#ui/foundation/internationalisation.ts'

/** The service's status, or what more a list tells: in a queue, listened to by a supervisor, an answered call. */
export type TicketState = Lowercase<OmniTicketStatus> | 'queued' | 'supervised' | 'active'

export const ticketState = (state: TicketState | OmniTicketStatus) => state.toLowerCase() as TicketState

export const getTranslatedTicketState = (state: TicketState | OmniTicketStatus): string =>
  t(`cc.ticket-statuses.${ticketState(state)}`)
