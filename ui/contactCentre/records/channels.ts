// The channels on which customers reach the contact centre. A line is all that a new one takes.
import { OmniChannelFlag, type OmniChannels } from '#ui/contactCentre/omni.wire.ts'
import { TicketType } from '#ui/contactCentre/records/ticketKinds.ts'
import type { MessageKey } from '#ui/foundation/internationalisation.ts'
import type { IconName } from '#ui/kit/icons/icons.ts'
import { OmniChannel } from '#ui/session/omniChannel.wire.ts'

interface Channel {
  kind: TicketType
  flag: OmniChannelFlag
  icon: IconName
  name: MessageKey
  /** The longest answer, in characters. */
  maxLength?: number
  /**
   * How many days after the customer's last message the channel still takes an answer, and what the agent is told after
   * that.
   */
  replyWindow?: { days: number; text: MessageKey }
  /** The channel delivers only some kinds of files, each in a message of its own. */
  files?: 'few'
  /** Customers write to a page, whose number tells an agent less than its name. */
  hasPages?: true
}

const channels: Record<OmniChannel, Channel> = {
  voice: {
    kind: TicketType.VOICE,
    flag: OmniChannelFlag.Voice,
    icon: 'phone',
    name: 'navigation.voice',
  },
  sms: {
    kind: TicketType.MESSAGING,
    flag: OmniChannelFlag.SMS,
    icon: 'smartphone',
    name: 'cc.channels.sms',
    maxLength: 160,
  },
  email: {
    kind: TicketType.EMAIL,
    flag: OmniChannelFlag.Email,
    icon: 'mail',
    name: 'navigation.email',
  },
  livechat: {
    kind: TicketType.MESSAGING,
    flag: OmniChannelFlag.LiveChat,
    icon: 'message-circle-more',
    name: 'navigation.chat',
    maxLength: 4096,
  },
  facebook: {
    kind: TicketType.MESSAGING,
    flag: OmniChannelFlag.Facebook,
    icon: 'facebook',
    name: 'cc.channels.facebook',
    maxLength: 2000,
    replyWindow: { days: 7, text: 'messaging.facebook.timeout' },
    files: 'few',
    hasPages: true,
  },
  whatsapp: {
    kind: TicketType.MESSAGING,
    flag: OmniChannelFlag.WhatsApp,
    icon: 'whatsapp',
    name: 'cc.channels.whatsapp',
    maxLength: 4096,
    replyWindow: { days: 1, text: 'messaging.whatsapp.timeout' },
    files: 'few',
  },
  unknown: {
    kind: TicketType.UNKNOWN,
    flag: OmniChannelFlag.Unknown,
    icon: 'help',
    name: 'presence.unknown',
  },
}

export const allChannels = Object.keys(channels) as OmniChannel[]

/** The facts about a channel. One that only the server knows counts as unknown. */
export const channelOf = (channel: string): Channel =>
  Object.hasOwn(channels, channel) ? channels[channel as OmniChannel] : channels.unknown

/** Reads the channels of an agent or a queue. */
export function decodeChannels(sent: OmniChannels): OmniChannel[] {
  const parts = [sent ?? []].flat().map((part) => String(part).toLowerCase())
  return allChannels.filter((channel) =>
    parts.some((part) => part === channel || Number(part) & channels[channel].flag),
  )
}
