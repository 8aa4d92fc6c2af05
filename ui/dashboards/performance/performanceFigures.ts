// What an agent has to do, against what they can take: worked out from the contact centre's live records.
import type { Agent } from '#ui/contactCentre/engine/people/agent.ts'
import type { Ticket } from '#ui/contactCentre/engine/tickets/ticket.ts'
import { OmniTicketStatus } from '#ui/contactCentre/omni.wire.ts'
import { allChannels, channelOf } from '#ui/contactCentre/records/channels.ts'
import { TicketType } from '#ui/contactCentre/records/ticketKinds.ts'
import { OmniChannel } from '#ui/session/omniChannel.wire.ts'
import { getTranslatedChannel } from '#ui/widgets/channels/channelNames.ts'

interface ChannelLoad {
  channel: string
  label: string
  current: number
}

export interface CapacityBar extends ChannelLoad {
  limit: number
  /** The channels that one bar stands for. */
  segments?: ChannelLoad[]
}

/** One part of a donut. */
export interface Slice {
  name: string
  value: number
  color: string
}

const { MESSAGING } = TicketType
/** The channels that share one limit. A live chat has a limit of its own. */
const messagingChannels: readonly string[] = allChannels.filter(
  (channel) => channel !== OmniChannel.LIVECHAT && channelOf(channel).kind === MESSAGING,
)

/** Makes one bar for each channel but calls, and one for all messaging channels together. */
export function capacityBreakdown(
  { channels, dashboardInfo: { activeConversations } }: Pick<Agent, 'channels' | 'dashboardInfo'>,
  tickets: readonly Pick<Ticket, 'channel' | 'isMyTicket' | 'status' | 'supervisor'>[],
): CapacityBar[] {
  const shared = activeConversations.find(({ channel }) =>
    [...messagingChannels, MESSAGING].includes(channel),
  )
  const bars = channels
    .filter((channel) => channel !== OmniChannel.VOICE)
    .map((channel): CapacityBar => {
      const bar = { channel, label: getTranslatedChannel(channel) }
      const live = activeConversations.find((entry) => entry.channel === channel)
      if (live || !messagingChannels.includes(channel))
        return { ...bar, current: live?.count ?? 0, limit: live?.limit ?? 0 }
      const own = tickets.filter(
        (ticket) =>
          ticket.channel === channel &&
          ticket.isMyTicket &&
          ticket.status === OmniTicketStatus.OPEN &&
          !ticket.supervisor,
      )
      return { ...bar, current: own.length, limit: shared?.limit ?? 0 }
    })
  const segments = bars.filter(({ channel }) => messagingChannels.includes(channel))
  const others = bars.filter((bar) => !segments.includes(bar))
  if (segments.length === 0) return others
  const messaging: CapacityBar = {
    channel: MESSAGING,
    label: getTranslatedChannel(MESSAGING),
    current: segments.reduce((sum, { current }) => sum + current, 0),
    limit: Math.max(...segments.map(({ limit }) => limit)),
    segments: segments.map(({ channel, label, current }) => ({ channel, label, current })),
  }
  return [messaging, ...others]
}
