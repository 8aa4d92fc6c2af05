// The channels of an agent or a queue, which the service sends as a sum of flags.
import { OmniChannelFlag } from '#ui/contactCentre/omni.wire.ts'
import { OmniChannel } from '#ui/session/omniChannel.wire.ts'

const flags: readonly [flag: number, channel: OmniChannel][] = [
  [OmniChannelFlag.Voice, OmniChannel.VOICE],
  [OmniChannelFlag.SMS, OmniChannel.SMS],
  [OmniChannelFlag.Email, OmniChannel.EMAIL],
  [OmniChannelFlag.LiveChat, OmniChannel.LIVECHAT],
  [OmniChannelFlag.Facebook, OmniChannel.FACEBOOK],
  [OmniChannelFlag.WhatsApp, OmniChannel.WHATSAPP],
]

export const decodeChannels = (sum: number): OmniChannel[] =>
  flags.filter(([flag]) => sum & flag).map(([, channel]) => channel)
