// An agent's day as the contact-centre service tells it.
import type { AgentStatistics } from '#ui/contactCentre/omni.wire.ts'
import { isRecord } from '#ui/foundation/checks.ts'

const nothing: AgentStatistics = {
  total: 0,
  avgHandlingTime: 0,
  inboundAvgSpeedOfAnswer: 0,
  outboundAvgSpeedOfAnswer: 0,
  totalInboundConversations: 0,
  totalOutboundConversations: 0,
  completedConversations: 0,
  carriedOver: 0,
  conversationsPerQueue: [],
  conversationsPerChannel: [],
}

/** Reads an agent's day. What the record lacks is 0 or empty. Fails for what is no record. */
export function readAgentStatistics(record: unknown): AgentStatistics {
  if (!isRecord(record)) throw new TypeError('These are no statistics')
  return { ...nothing, ...Object.fromEntries(Object.entries(record).filter(([, value]) => value !== null)) }
}

/** The agent's number, which follows "Agent/" in an id. */
const agentNumberIn = (key: string) => /[^\W_]*$/.exec(key)?.[0]

/**
 * Finds an agent's day in the answer for several. Its keys have their agents' numbers, in whatever form. An agent whom
 * it lacks has done nothing yet.
 */
export function readStatisticsOfAgents(answer: Record<string, unknown>) {
  const days = new Map(Object.entries(answer).map(([key, day]) => [agentNumberIn(key), day]))
  return (agentId: string): AgentStatistics => readAgentStatistics(days.get(agentNumberIn(agentId)) ?? {})
}
