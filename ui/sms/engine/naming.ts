// Says whom a conversation is with. Its row in the list and its header both ask here, so that they show the same.
import { computed, watchEffect, type ComputedRef } from 'vue'
import { cachedCrmTitle, resolveCrmTitle } from '#ui/sms/engine/crmTitles.ts'
import { localContactData, selectedColleague } from '#ui/sms/engine/numbers.ts'
import { linkedEntries, type LinkedEntry } from '#ui/sms/records/contactInfo.ts'
import type { SMSConversation } from '#ui/sms/records/sms.ts'
import { SmsContactSource } from '#ui/sms/sms.wire.ts'
import { numbersAmong } from '#ui/state/directory/namesakes.ts'
import { readableNumber } from '#ui/state/directory/phoneNumber.ts'
import { engine } from '#ui/state/engines/engines.ts'
import { store } from '#ui/state/store.ts'

/**
 * The conversation's link to a CRM. If there are several, the first integration in use wins; one that is no longer in
 * use still gives a name.
 */
function crmEntryOf({ contact_info }: SMSConversation): LinkedEntry | undefined {
  const entries = linkedEntries(contact_info, SmsContactSource.CRM)
  if (entries.length < 2) return entries[0]
  const active = engine('integrations').activeIntegrations
  return active.flatMap(({ id }) => entries.filter(({ provider_id }) => provider_id === id))[0] ?? entries[0]
}

/** The name of the other side; undefined for a stranger. */
export function knownNameOf(conversation: SMSConversation): string | undefined {
  const crm = crmEntryOf(conversation)
  const names = [
    crm?.name,
    crm && cachedCrmTitle(crm.provider_id, crm.object_id),
    selectedColleague(conversation)?.name,
    localContactData(conversation)?.name,
    ...linkedEntries(conversation.contact_info, SmsContactSource.PLM).map(({ name }) => name),
  ]
  return names.find(Boolean)
}

export const nameOfConversation = (conversation: SMSConversation): string =>
  knownNameOf(conversation) ?? readableNumber(conversation.remote_number)

const reached = (conversation: SMSConversation) => ({
  name: knownNameOf(conversation) ?? '',
  number: conversation.remote_number,
})
/**
 * Who has which number, worked out for all conversations at once. It depends only on their names, so new messages don't
 * set it off.
 */
const numbers = computed(() => numbersAmong(store.state.sms.sessions.map(reached)))

/** The number that tells the conversation from one with a namesake. Empty where the name alone says who it is. */
export const numberBesideConversation = (conversation: SMSConversation): string =>
  numbers.value(reached(conversation), selectedColleague(conversation) ?? localContactData(conversation))

/** The name, with the number if there is a namesake, for places where the number doesn't stand beside it. */
export function distinctNameOfConversation(conversation: SMSConversation): string {
  const number = numberBesideConversation(conversation)
  return number ? `${nameOfConversation(conversation)} (${number})` : nameOfConversation(conversation)
}

/** The conversation's name for a screen. It also fetches the title of a CRM record that is linked without one. */
export function useSmsContactName(conversation: () => SMSConversation): {
  resolvedName: ComputedRef<string>
} {
  watchEffect(() => {
    const crm = crmEntryOf(conversation())
    if (!crm?.object_type || crm.name) return
    const models = engine('integrations').dataModelsOf(crm.provider_id)
    const fields = models.find(({ id }) => id === crm.object_type)?.fields
    if (fields) void resolveCrmTitle(crm.provider_id, crm.object_type, crm.object_id, fields)
  })
  return { resolvedName: computed(() => nameOfConversation(conversation())) }
}
