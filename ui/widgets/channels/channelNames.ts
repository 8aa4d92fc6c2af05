// What the channels of conversations are called.
import { channelOf } from '#ui/contactCentre/records/channels.ts'
import { TicketType } from '#ui/contactCentre/records/ticketKinds.ts'
import { t } from '#ui/foundation/internationalisation.ts'

/**
 * The name of an `OmniChannel`, whose letters may be large or small, or of the ticket type "messaging", which stands
 * for several.
 */
export function getTranslatedChannel(channel = ''): string {
  const name = channel.toLowerCase()
  return t(name === TicketType.MESSAGING ? 'navigation.messaging' : channelOf(name).name)
}
