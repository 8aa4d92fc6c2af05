// The contact book's steps after the REST login.
import { DEFAULT_TENANT } from '#ui/contacts/contacts.wire.ts'
import { refusalStatus } from '#ui/contacts/engine/contactRequests.ts'
import { ContactService } from '#ui/contacts/engine/contactService.ts'
import { ApiClientManager } from '#ui/session/rest/apiClientManager.ts'
import { commit, store } from '#ui/state/store.ts'

export function initContactService(): void {
  const { apiClient } = ApiClientManager.getInstance()
  ContactService.getInstance().initialize(apiClient, store.state.socket.tenantCode || DEFAULT_TENANT)
}

/**
 * Loads the user's rights in the contact book. Only a PBX that doesn't know the address has no book; after any other
 * failure the screens ask again.
 */
export async function loadContactConfig(): Promise<void> {
  try {
    await ContactService.getInstance().fetchContactConfig()
  } catch (error) {
    if (refusalStatus(error) !== 404) throw error
    commit('SET_FIELDS', { contactsApiSupported: false })
  }
}
