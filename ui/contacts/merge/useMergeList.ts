// The contacts of a merge. The address names them, so that a reload keeps them; it never names one that isn't shown.
import { shallowRef } from 'vue'
import { useRoute, useRouter } from 'vue-router'
import type { ExternalContact } from '#ui/contacts/contacts.wire.ts'
import { failureText } from '#ui/contacts/engine/contactRequests.ts'
import { t } from '#ui/foundation/internationalisation.ts'
import { toast } from '#ui/kit/feedback/toast.ts'
import { contactServiceKey, useService } from '#ui/session/rest/services.ts'

/**
 * Takes the ids of a merge from the address once, at setup, and keeps the address in step with the
 * list from then on. load comes first, and primary stays undefined until it succeeds. Every change
 * to the others goes through setOthers, which sets list and address together. load filters by
 * canMergeInto, but toggle doesn't, so its caller has to pass a contact that meets it.
 */
export const canMergeInto = (primary: ExternalContact, other: ExternalContact): boolean =>
  other.id !== primary.id && other.scope === primary.scope && other.permissions?.merge === true

/**
 * vue-router gives an array for a parameter that occurs twice and null for one without a value.
 * Both count as empty text.
 */
const textOf = (value: unknown) => (typeof value === 'string' ? value.trim() : '')

export function useMergeList() {
  const service = useService(contactServiceKey)
  const router = useRouter()
  const route = useRoute()
  const page = route.name
  const contactId = textOf(route.query.contactId)
  const namedIds = new Set(textOf(route.query.mergeFrom).split(',').map(textOf))

  /** The contact that stays. */
  const primary = shallowRef<ExternalContact>()
  const others = shallowRef<readonly ExternalContact[]>([])

  function setOthers(contacts: readonly ExternalContact[]): void {
    others.value = contacts
    // Without others the joined text is empty and becomes undefined, which removes the parameter
    // from the address.
    const mergeFrom = contacts.map(({ id }) => id).join() || undefined
    // A load may end after the user has gone elsewhere. The name kept at setup prevents it from
    // changing the query of another page.
    if (route.name === page) void router.replace({ query: { ...route.query, contactId, mergeFrom } })
  }

  const loadPrimary = () =>
    service
      .getContact(contactId)
      .catch(
        (error: unknown) =>
          void toast.error(failureText(error, 'external-contacts.merge.error-loading-contact')),
      )

  async function loadOthers(): Promise<ExternalContact[]> {
    try {
      const ids = [...namedIds].filter((id) => id && id !== contactId)
      // One contact that fails to load fails them all, and the merge then starts with no others.
      return await Promise.all(ids.map((id) => service.getContact(id)))
    } catch {
      toast.error(t('external-contacts.merge.error-loading-contacts'))
      return []
    }
  }

  /** Loads the contacts, and gives whether there is one that the user may merge into. */
  async function load(): Promise<boolean> {
    // A failed try gives undefined, which leads to one second try. Each failure shows its own
    // message.
    const found = contactId ? ((await loadPrimary()) ?? (await loadPrimary())) : undefined
    if (!found?.permissions?.merge) return false
    setOthers((await loadOthers()).filter((other) => canMergeInto(found, other)))
    // This comes after setOthers, so whoever waits for primary finds the others in place.
    primary.value = found
    return true
  }

  const remove = (id: string) => setOthers(others.value.filter((other) => other.id !== id))

  function toggle(contact: ExternalContact): void {
    if (others.value.some(({ id }) => id === contact.id)) remove(contact.id)
    else setOthers([...others.value, contact])
  }

  return { primary, others, load, toggle, remove }
}
