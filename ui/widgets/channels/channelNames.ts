// What the channels of conversations are called.
import { t, type MessageKey } from '#ui/foundation/internationalisation.ts'

const names: Readonly<Record<string, MessageKey>> = {
  email: 'navigation.email',
  voice: 'navigation.voice',
  sms: 'cc.channels.sms',
  livechat: 'navigation.chat',
  whatsapp: 'cc.channels.whatsapp',
  facebook: 'cc.channels.facebook',
  messaging: 'navigation.messaging',
}

/** Of an `OmniChannel` in any spelling, or of the ticket type "messaging", which stands for several. */
export const getTranslatedChannel = (channel = ''): string =>
  t(names[channel.toLowerCase()] ?? 'presence.unknown')
