// Agents and queues as the service shows them, with how much there is to do. All of it follows from the conversations.
import type {
  OmniAgentRecord,
  OmniCapacity,
  OmniConversationCounter,
  OmniQueueRecord,
} from '#ui/contactCentre/omni.wire.ts'
import { OmniChannel } from '#ui/session/omniChannel.wire.ts'
import { sumOfChannels, type CentreQueue } from '../company/contactCentre.ts'
import type { Agent } from './agents.ts'
import type { Centre } from './centre.ts'
import { toSeconds } from './conversation.ts'

/** As the counters group them, with how many at a time an agent is given. */
const workloads = {
  voice: { limit: 1, channels: [OmniChannel.VOICE] },
  livechat: { limit: 3, channels: [OmniChannel.LIVECHAT] },
  messaging: { limit: 6, channels: [OmniChannel.SMS, OmniChannel.WHATSAPP, OmniChannel.FACEBOOK] },
  email: { limit: 10, channels: [OmniChannel.EMAIL] },
} as const
const CAPACITY = 12

export function workloadOf(centre: Centre, agent: Agent): OmniConversationCounter[] {
  const own = centre.open.filter(({ assignee }) => assignee === agent.id)
  return Object.entries(workloads).map(([channel, { limit, channels }]) => {
    const held = own.filter((conversation) => (channels as readonly string[]).includes(conversation.channel))
    const oldest = Math.min(...held.map(({ created }) => created))
    return { channel, count: held.length, limit, oldest_time: held.length ? toSeconds(oldest) : 0 }
  })
}

export const capacityOf = (counters: readonly OmniConversationCounter[]): OmniCapacity => ({
  current: counters.reduce((sum, { count }) => sum + count, 0),
  limit: CAPACITY,
})

export function describeAgent(centre: Centre, agent: Agent): OmniAgentRecord {
  const counters = workloadOf(centre, agent)
  const queues = centre.queues.filter(({ members }) => members.includes(agent.id))
  return {
    id: agent.id,
    name: agent.person.name,
    channels: sumOfChannels(queues.flatMap(({ channels }) => channels)),
    show_in_dashboard: true,
    status: centre.agents.statusOf(agent, centre.isBusy(agent)),
    dashboard_info: { active_conversations: counters, capacity: capacityOf(counters) },
  }
}

export function countConversations(
  centre: Centre,
  queue: CentreQueue,
): { waiting: number; assigned: number } {
  const inQueue = centre.open.filter(({ queueId }) => queueId === queue.id)
  const waiting = inQueue.filter(({ assignee }) => !assignee).length
  return { waiting, assigned: inQueue.length - waiting }
}

export function countAgents(centre: Centre, queue: CentreQueue): { logged_in: number; paused: number } {
  const atWork = centre.agents.all.flatMap((agent) => {
    const shift = queue.members.includes(agent.id) && centre.agents.shiftOf(agent)
    return shift ? [shift] : []
  })
  return { logged_in: atWork.length, paused: atWork.filter(({ paused }) => paused).length }
}

export function describeQueue(centre: Centre, queue: CentreQueue): OmniQueueRecord {
  return {
    id: queue.id,
    name: queue.name,
    agents: [...queue.members],
    channels: sumOfChannels(queue.channels),
    voice: queue.channels.includes(OmniChannel.VOICE),
    show_in_dashboard: true,
    dashboard_info: { ...countConversations(centre, queue), ...countAgents(centre, queue), calls: [] },
    working_hours: centre.settings.isOpen,
  }
}
