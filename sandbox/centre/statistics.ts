// How agents and queues have done since midnight. Nothing is counted up: all of it follows from the conversations.
import type { AgentStatistics, QueueStatistics } from '#ui/contactCentre/omni.wire.ts'
import type { OmniChannel } from '#ui/session/omniChannel.wire.ts'
import type { Centre } from './centre.ts'
import { isAgents, type Conversation } from './conversation.ts'

/** A conversation or a phone call. Times are in seconds since the epoch. */
export interface Handled {
  channel: OmniChannel
  queueId: string
  /** Empty for none. */
  agentId: string
  began: number
  /** 0 for never. */
  answered: number
  /** 0 while it goes on. */
  ended: number
}

const ofConversation = (conversation: Conversation): Handled => ({
  channel: conversation.channel,
  queueId: conversation.queueId,
  agentId: conversation.assignee,
  began: conversation.created / 1e9,
  answered: (conversation.messages.find(isAgents)?.time ?? 0) / 1e9,
  ended: conversation.closed / 1e9,
})

/** What wasn't over at midnight. */
function today(centre: Centre): Handled[] {
  const midnight = new Date().setHours(0, 0, 0, 0) / 1000
  return [...centre.archive.all, ...centre.open]
    .map(ofConversation)
    .filter(({ ended }) => ended === 0 || ended >= midnight)
}

/** In whole seconds; 0 of nothing. */
function average(of: Handled[], secondsOf: (one: Handled) => number): number {
  return of.length ? Math.round(of.reduce((sum, one) => sum + secondsOf(one), 0) / of.length) : 0
}

const speed = ({ began, answered }: Handled) => answered - began
const wait = ({ began, answered, ended }: Handled) => (answered || ended) - began
const talk = ({ answered, ended }: Handled) => ended - answered

function countBy<Key>(of: Handled[], keyOf: (one: Handled) => Key): [Key, number][] {
  return [...Map.groupBy(of, keyOf)].map(([key, group]) => [key, group.length])
}

export function agentStatistics(centre: Centre, agentId: string): AgentStatistics {
  const midnight = new Date().setHours(0, 0, 0, 0) / 1000
  const own = today(centre).filter((one) => one.agentId === agentId)
  const answered = own.filter((one) => one.answered)
  const completed = own.filter((one) => one.ended)
  return {
    total: own.length,
    avgHandlingTime: average(
      completed.filter((one) => one.answered),
      talk,
    ),
    inboundAvgSpeedOfAnswer: average(answered, speed),
    outboundAvgSpeedOfAnswer: 0,
    totalInboundConversations: own.length,
    totalOutboundConversations: 0,
    completedConversations: completed.length,
    carriedOver: own.filter(({ began }) => began < midnight).length,
    conversationsPerQueue: countBy(own, ({ queueId }) => queueId).map(([queueId, numberOfConversations]) => ({
      queueId,
      numberOfConversations,
    })),
    conversationsPerChannel: countBy(own, ({ channel }) => channel).map(
      ([channel, numberOfConversations]) => ({ channel, numberOfConversations }),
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
    avgWaitTime: average(ended, wait),
    avgSpeedOfAnswer: average(answered, speed),
    avgHandlingTime: average(answered, talk),
  }
}
