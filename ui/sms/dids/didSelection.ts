// The user's sending numbers (DIDs) as the views name and judge them.
import { t } from '#ui/foundation/internationalisation.ts'
import { toast } from '#ui/kit/feedback/toast.ts'
import { isPbx81OrNewer } from '#ui/sms/engine/numbers.ts'
import { isUnknownDid, type SMSConversation } from '#ui/sms/records/sms.ts'
import { parseNumber } from '#ui/state/directory/phoneNumber.ts'
import { store } from '#ui/state/store.ts'

const entryOf = (number: string) => store.state.sms.smsDids.find((did) => did.number === number)
const labelOf = (number: string) => entryOf(number)?.label ?? ''
const nationalForm = (number: string) => parseNumber(number)?.formatNational() ?? number

export const isAssigned = (number: string): boolean => entryOf(number) !== undefined
export const hasMultipleDids = (): boolean => store.state.sms.smsDids.length > 1

export const displayLabel = (number: string): string =>
  isUnknownDid(number) ? t('sms.unknown') : labelOf(number) || nationalForm(number)

export const formatDidWithNumber = (number: string): string =>
  labelOf(number) ? `${labelOf(number)} (${nationalForm(number)})` : displayLabel(number)

/**
 * Whether a conversation shows its sending number. A user with a single number needs to see only one that they have
 * lost.
 */
export const shouldShowDidBadge = (number: string): boolean =>
  hasMultipleDids() || !(isUnknownDid(number) || isAssigned(number))

/** Whether the conversation's number can still send. */
export function isConversationActive({ local_number, is_active }: SMSConversation): boolean {
  return is_active && (isPbx81OrNewer() ? !isUnknownDid(local_number) : store.state.sms.smsDids.length > 0)
}

export async function copyNumber(number: string): Promise<void> {
  try {
    await navigator.clipboard.writeText(number)
    toast.success(t('sms.sms-number-copied'), { timeout: 2000 })
  } catch {
    toast.error(t('common.copy-failed'), { timeout: 2000 })
  }
}
