// What the SMS screens have fetched or chosen for a conversation and no record holds.
import { defineStore } from 'pinia'
import type { ExternalContact } from '#ui/contacts/contacts.wire.ts'
import type { Ticket } from '#ui/contactCentre/engine/tickets/ticket.ts'

/** What the contact book has said about a conversation. */
interface ContactState {
  linkedContact?: ExternalContact
  /** The contacts of the book that have the conversation's number. */
  plmMatches?: ExternalContact[]
  /** The contact as a customer of the contact centre, with their history. */
  customer?: Ticket
}

export const useSmsConversationUiStore = defineStore('smsConversationUiState', {
  ends: 'link',
  state: () => ({
    conversations: new Map<string, ContactState>(),
    /** The colleague who was picked for a conversation that doesn't exist yet, by the number. */
    pendingInternalContacts: new Map<string, string>(),
  }),
  actions: {
    get(id: string): ContactState | undefined {
      return this.conversations.get(id)
    },
    update(id: string, change: ContactState) {
      this.conversations.set(id, { ...this.conversations.get(id), ...change })
    },
    removeSession(id: string) {
      this.conversations.delete(id)
    },
    setPendingInternalContactForNumber(number: string, colleagueId: string) {
      this.pendingInternalContacts.set(number, colleagueId)
    },
    consumePendingInternalContactForNumber(number: string): string | undefined {
      const colleagueId = this.pendingInternalContacts.get(number)
      this.pendingInternalContacts.delete(number)
      return colleagueId
    },
    clearPendingInternalContacts() {
      this.pendingInternalContacts.clear()
    },
  },
})
