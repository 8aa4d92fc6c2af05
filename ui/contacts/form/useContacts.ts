// Writes contacts into the book, and tells the whole page while it does.
import type { ContactFields } from '#ui/contacts/contacts.wire.ts'
import { during, isCreating, isUpdating } from '#ui/contacts/engine/busyFlags.ts'
import { contactServiceKey, useService } from '#ui/session/rest/services.ts'

export function useContacts() {
  const service = useService(contactServiceKey)
  return {
    isCreating,
    isUpdating,
    createContact: (fields: ContactFields) => during('creating', service.createContact(fields)),
    updateContact: (id: string, fields: ContactFields) => during('updating', service.editContact(id, fields)),
  }
}
