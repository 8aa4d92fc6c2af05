// Writes contacts into the book, and tells the whole page while it does.
import { readonly, ref, type Ref } from 'vue'
import type { ContactFields } from '#ui/contacts/contacts.wire.ts'
import { contactServiceKey, useService } from '#ui/session/rest/services.ts'

const isCreating = ref(false)
const isUpdating = ref(false)

function flagged<Result>(flag: Ref<boolean>, work: Promise<Result>): Promise<Result> {
  flag.value = true
  return work.finally(() => (flag.value = false))
}

export function useContacts() {
  const service = useService(contactServiceKey)
  return {
    isCreating: readonly(isCreating),
    isUpdating: readonly(isUpdating),
    createContact: (fields: ContactFields) => flagged(isCreating, service.createContact(fields)),
    updateContact: (id: string, fields: ContactFields) =>
      flagged(isUpdating, service.editContact(id, fields)),
  }
}
