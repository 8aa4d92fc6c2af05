// The contact centre of Larkfield: the queues in which customers wait, and the addresses to which they turn.
import { OmniChannelFlag } from '#ui/contactCentre/omni.wire.ts'
import type { PauseReasonRecord } from '#ui/session/contactCentre.wire.ts'
import { OmniChannel } from '#ui/session/omniChannel.wire.ts'
import { queues as phoneQueues } from './numberPlan.ts'

export interface CentreQueue {
  id: string
  name: string
  /** The ids of the queue's agents. */
  members: readonly string[]
  channels: readonly OmniChannel[]
  /** Whether conversations are given to whoever has the fewest. In other queues agents take what they choose. */
  isGivenOut?: true
}

const agents = (...numbers: number[]): string[] => numbers.map((number) => `Agent/${number}`)

/** The queues of the contact centre. A phone queue has its number as its id. */
export const centreQueues: readonly CentreQueue[] = [
  {
    id: 'live-chat',
    name: 'Live chat',
    members: agents(2001, 2002, 2003, 2005),
    channels: [OmniChannel.LIVECHAT],
    isGivenOut: true,
  },
  {
    id: 'messages',
    name: 'Messages',
    members: agents(2001, 2002, 2003, 2004),
    channels: [OmniChannel.SMS, OmniChannel.WHATSAPP, OmniChannel.FACEBOOK],
  },
  { id: 'mail', name: 'Mail', members: agents(2001, 2002, 2004, 2006), channels: [OmniChannel.EMAIL] },
  ...phoneQueues.map(({ number, name, members = [] }) => ({
    id: number,
    name,
    members,
    channels: [OmniChannel.VOICE],
  })),
]

/** The company's address in each channel, to which customers turn unless another is named. */
export const endpoints = {
  [OmniChannel.LIVECHAT]: 'larkfield.example',
  [OmniChannel.SMS]: '+46313900650',
  [OmniChannel.WHATSAPP]: '+46313900651',
  [OmniChannel.FACEBOOK]: '104729',
  [OmniChannel.EMAIL]: 'support@larkfield.example',
  [OmniChannel.VOICE]: '0012025550100',
} as const

/** The second one is out of order. */
export const otherWhatsAppNumbers = ['+46313900652', '+46313900653'] as const

export const endpointNames: Readonly<Record<string, string>> = {
  [endpoints.livechat]: 'Website',
  [endpoints.sms]: 'Support line',
  [endpoints.whatsapp]: 'WhatsApp Support',
  [otherWhatsAppNumbers[0]]: 'WhatsApp Sales',
  [otherWhatsAppNumbers[1]]: 'WhatsApp Events',
  [endpoints.facebook]: 'Larkfield Instruments',
}

export const mailboxes = [endpoints.email, 'orders@larkfield.example']

export const pauseReasons: PauseReasonRecord[] = [
  { code: '1', name: 'Lunch' },
  { code: '2', name: 'Training' },
]

const flags: Readonly<Record<OmniChannel, number>> = {
  [OmniChannel.UNKNOWN]: OmniChannelFlag.Unknown,
  [OmniChannel.VOICE]: OmniChannelFlag.Voice,
  [OmniChannel.SMS]: OmniChannelFlag.SMS,
  [OmniChannel.EMAIL]: OmniChannelFlag.Email,
  [OmniChannel.LIVECHAT]: OmniChannelFlag.LiveChat,
  [OmniChannel.FACEBOOK]: OmniChannelFlag.Facebook,
  [OmniChannel.WHATSAPP]: OmniChannelFlag.WhatsApp,
}

export const sumOfChannels = (channels: Iterable<OmniChannel>): number =>
  [...new Set(channels)].reduce((sum, channel) => sum | flags[channel], 0)
