// How agents and queues have done since midnight. Nothing is counted up: all of it follows from the conversations.
import type { AgentStatistics, QueueStatistics } from '#ui/contactCentre/omni.wire.ts'
import type { OmniChannel } from '#ui/session/omniChannel.wire.ts'
import type { Centre } from './centre.ts'
import { isAgents, type Conversation } from './conversation.ts'
import { average, midnight } from './figures.ts'

/** Times are in seconds since the epoch. */
interface Handled {
  channel: OmniChannel
  queueId: string
  /** The agent's id; empty if nobody had the conversation. */
  agentId: string
  began: number
  /** When an agent first answered; 0 for never. */
  answered: number
  /** When it ended; 0 while it goes on. */
  ended: number
}

const toHandled = (conversation: Conversation): Handled => ({
  channel: conversation.channel,
  queueId: conversation.queueId,
  agentId: conversation.assignee,
  began: conversation.created / 1e9,
  answered: (conversation.answered ?? conversation.messages.find(isAgents)?.time ?? 0) / 1e9,
  ended: conversation.closed / 1e9,
})

/** The conversations that weren't over at midnight. */
const today = (centre: Centre): Handled[] =>
  [...centre.archive.all, ...centre.open]
    .map(toHandled)
    .filter(({ ended }) => ended === 0 || ended * 1000 >= midnight())

const averageOf = (some: Handled[], secondsOf: (one: Handled) => number): number =>
  Math.round(average(some.map(secondsOf)))

const speed = ({ began, answered }: Handled) => answered - began
const wait = ({ began, answered, ended }: Handled) => (answered || ended) - began
const talk = ({ answered, ended }: Handled) => ended - answered

export function agentStatistics(centre: Centre, agentId: string): AgentStatistics {
  const own = today(centre).filter((one) => one.agentId === agentId)
  const answered = own.filter((one) => one.answered)
  const completed = own.filter((one) => one.ended)
  return {
    total: own.length,
    avgHandlingTime: averageOf(
      completed.filter((one) => one.answered),
      talk,
    ),
    inboundAvgSpeedOfAnswer: averageOf(answered, speed),
    outboundAvgSpeedOfAnswer: 0,
    totalInboundConversations: own.length,
    totalOutboundConversations: 0,
    completedConversations: completed.length,
    carriedOver: own.filter(({ began }) => began * 1000 < midnight()).length,
    conversationsPerQueue: Array.from(
      Map.groupBy(own, ({ queueId }) => queueId),
      ([queueId, { length: numberOfConversations }]) => ({ queueId, numberOfConversations }),
    ),
    conversationsPerChannel: Array.from(
      Map.groupBy(own, ({ channel }) => channel),
      ([channel, { length: numberOfConversations }]) => ({ channel, numberOfConversations }),
    ),
  }
}

export function queueStatistics(centre: Centre, queueId: string): QueueStatistics {
  const ended = today(centre).filter((one) => one.ended && one.queueId === queueId)
  const answered = ended.filter((one) => one.answered)
  return {
    total: ended.length,
    answered: answered.length,
    unanswered: ended.length - answered.length,
    avgWaitTime: averageOf(ended, wait),
    avgSpeedOfAnswer: averageOf(answered, speed),
    avgHandlingTime: averageOf(answered, talk),
  }
}
