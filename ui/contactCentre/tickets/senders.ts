// Who has written a message of a conversation with a customer, as its readers know them.
import { useAgentsStore } from '#ui/contactCentre/engine/people/agentsStore.ts'
import type { TicketMessage } from '#ui/contactCentre/engine/tickets/ticketMessage.ts'
import { MessageSenderType } from '#ui/contactCentre/omni.wire.ts'
import { t } from '#ui/foundation/internationalisation.ts'
import { getTranslatedChannel } from '#ui/widgets/channels/channelNames.ts'

/** @param conversation with whom, and on which channel */
export function senderName(
  { from, isIncoming, isBotMessage }: TicketMessage,
  conversation: { customerName: string; channel: string },
): string {
  if (isIncoming) return conversation.customerName
  if (isBotMessage) return t('cc.virtual-assistant')
  if (from === MessageSenderType.BUSINESS_OWNER)
    return t('cc.sent-from-business-owner', { channel: getTranslatedChannel(conversation.channel) })
  return useAgentsStore().getAgentNameById(from) || from || t('presence.unknown')
}
