// Who the other side of a conversation is, and the changes of its link to the contact book.
import { computed, watch } from 'vue'
import type { ExternalContact } from '#ui/contacts/contacts.wire.ts'
import { ContactService } from '#ui/contacts/engine/contactService.ts'
import { during } from '#ui/contacts/engine/busyFlags.ts'
import { fullNameOf } from '#ui/contacts/records/externalContact.ts'
import { toError } from '#ui/foundation/checks.ts'
import { t } from '#ui/foundation/internationalisation.ts'
import { logger } from '#ui/foundation/logger.ts'
import { toast } from '#ui/kit/feedback/toast.ts'
import { changeLink } from '#ui/sms/engine/linkChange.ts'
import { isSharedDID, localContactData, selectedColleague } from '#ui/sms/engine/numbers.ts'
import { SmsAPI } from '#ui/sms/engine/smsApi.ts'
import { useSmsConversationUiStore } from '#ui/sms/engine/uiStore.ts'
import { PAGE_SIZE } from '#ui/sms/list/useBookSearch.ts'
import { isMultiplePlmContactsMatch, linkedEntries, type LinkedEntry } from '#ui/sms/records/contactInfo.ts'
import type { SMSConversation } from '#ui/sms/records/sms.ts'
import { SMS_CONTACT_PROVIDER_PLM, SmsApiErrorCodes, SmsContactSource } from '#ui/sms/sms.wire.ts'
import { session } from '#ui/state/session/session.ts'

/** As much of a contact as a link holds. */
export type Linkable = Pick<ExternalContact, 'id' | 'first_name' | 'last_name' | 'company' | 'type'>

const toLinkable = ({ object_id: id, name, company, object_type }: LinkedEntry): Linkable => ({
  id,
  first_name: name,
  last_name: '',
  company,
  type: object_type === 'lead' ? 'lead' : 'customer',
})

/** What can't be fetched leaves the sidebar with what the link says. */
async function fromBook<Answer>(what: string, ask: (book: ContactService) => Promise<Answer>) {
  try {
    return await ask(ContactService.getInstance())
  } catch (error) {
    logger.app.warn(`[useSmsContactSidebar] ${what}`, { error: String(error) })
    return undefined
  }
}

export const fetchContact = (id: string): Promise<ExternalContact | undefined> =>
  fromBook('failed to fetch linked contact', (book) => book.getContact(id))

export async function fetchPhoneMatches(number: string): Promise<ExternalContact[] | undefined> {
  return (
    await fromBook('PLM search failed', (book) => book.searchContactsByField('phone', number, PAGE_SIZE))
  )?.contacts
}

/** Belongs to one conversation for good. */
export function useSmsContactSidebar(conversation: SMSConversation) {
  const { id, remote_number: number } = conversation
  const ui = useSmsConversationUiStore()

  const isSharedDid = computed(() => isSharedDID(number))
  const matched = computed(() => linkedEntries(conversation.contact_info, SmsContactSource.PLM))
  const primary = computed(() => (matched.value.length === 1 ? matched.value[0] : undefined))

  /** The user's choice wins over a link, and a link over the directory. */
  const internalContact = computed(() => {
    if (isSharedDid.value) return undefined
    return selectedColleague(conversation) ?? (primary.value ? undefined : localContactData(conversation))
  })
  /** Several contacts of the book have the number. */
  const isSharedNumber = computed(
    () => !internalContact.value && conversation.contact_info.some(isMultiplePlmContactsMatch),
  )

  const link = computed(() => primary.value && toLinkable(primary.value))
  const linkedContact = computed(() => {
    const contact = ui.get(id)?.linkedContact
    return contact?.id === link.value?.id ? contact : undefined
  })
  const suggestedMatches = computed<Linkable[]>(() => {
    if (internalContact.value || link.value) return []
    return isSharedNumber.value ? (ui.get(id)?.plmMatches ?? []) : matched.value.map(toLinkable)
  })

  watch(
    primary,
    async (entry, before) => {
      if (!entry || internalContact.value || (!before && linkedContact.value)) return
      const contact = await fetchContact(entry.object_id)
      if (contact && contact.id === primary.value?.object_id) ui.update(id, { linkedContact: contact })
    },
    { immediate: true },
  )
  watch(
    isSharedNumber,
    async (isShared) => {
      const plmMatches = isShared && (await fetchPhoneMatches(number))
      if (plmMatches) ui.update(id, { plmMatches })
    },
    { immediate: true },
  )

  const user = session.currentUserId
  /** Whether the SMS server has taken the change. */
  async function change(work: 'linking' | 'unlinking', contact?: Linkable): Promise<boolean> {
    const request = changeLink({
      sessionId: id,
      source: SmsContactSource.PLM,
      providerId: SMS_CONTACT_PROVIDER_PLM,
      ...(contact && {
        objectId: contact.id,
        objectType: contact.type,
        name: fullNameOf(contact),
        company: contact.company,
      }),
    })
    try {
      await during(work, request, id)
      return true
    } catch (error) {
      logger.app.warn('[useSmsContactSidebar] the link was not changed', { error: String(error) })
      // The engine tells of a contact that has gone.
      const isTold = toError(error).cause === SmsApiErrorCodes.CONTACT_NOT_FOUND
      if (!isTold && user === session.currentUserId) toast.error(t(`crm.${work}-failed`))
      return false
    }
  }

  /** Also after an edit: the link holds the contact's name. */
  function handleLinkContact(contact: Linkable): Promise<boolean> {
    if (conversation.selected_internal_contact_id) void SmsAPI.setSelectedInternalContact(id, null)
    return change('linking', contact)
  }

  const handleUnlinkContact = () => change('unlinking')

  return {
    isSharedDid,
    isSharedNumber,
    internalContact,
    link,
    linkedContact,
    suggestedMatches,
    handleLinkContact,
    handleUnlinkContact,
  }
}
