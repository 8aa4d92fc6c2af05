// What customers haven't got because the service didn't take it. It outlives a lost link, which empties the store.
import { reactive } from 'vue'
import type { TicketMessage } from '#ui/contactCentre/engine/tickets/ticketMessage.ts'
import { onEnd } from '#ui/foundation/endings.ts'

/** By the conversation's id, oldest first. */
const unsent = reactive(new Map<string, TicketMessage[]>())

export const unsentOf = (ticketId: string): readonly TicketMessage[] => unsent.get(ticketId) ?? []

export function keepUnsent(ticketId: string, messages: TicketMessage[]): void {
  if (messages.length > 0) unsent.set(ticketId, messages)
  else unsent.delete(ticketId)
}

onEnd('user', () => unsent.clear())
