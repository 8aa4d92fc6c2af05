// The ids of the columns in the agents' and the queues' tables, by which the tables also remember them, and of their
// groups.

export const AgentTableColumn = {
  AGENT_NAME: 'name',
  CHANNELS: 'channels',
  AGENT_STATE: 'state',
  LOGIN_TIME: 'loginTime',
  TOTAL_CONVERSATIONS: 'totalConversations',
  INBOUND_SOA: 'inboundSoa',
  HANDLING_TIME: 'handlingTime',
  AGENT_CALLS: 'calls',
  LIVECHAT: 'liveChat',
  MESSAGING: 'messaging',
  EMAILS: 'emails',
  WORKLOAD: 'workload',
} as const
/**
 * Shares its name with the object, so one import serves as value and as type. The type is the
 * union of the ids, such as 'name' or 'loginTime'.
 */
export type AgentTableColumn = (typeof AgentTableColumn)[keyof typeof AgentTableColumn]

/**
 * Ids need to be unique only within one table: 'name' and 'channels' occur in both. Since tables
 * are remembered by these strings, a changed one no longer fits what was remembered.
 */
export const QueueTableColumn = {
  QUEUE_NAME: 'name',
  CHANNELS: 'channels',
  DAILY_TOTAL: 'dailyTotal',
  DAILY_ANSWERED: 'dailyAnswered',
  DAILY_UNANSWERED: 'dailyUnanswered',
  DAILY_AVG_SPEED_OF_ANSWER: 'dailyAvgSpeedOfAnswer',
  DAILY_AVG_WAIT_TIME: 'dailyAvgWaitTime',
  DAILY_AVG_HANDLING_TIME: 'dailyAvgHandlingTime',
  WAITING: 'waiting',
  /** The conversations that agents have taken. */
  ACTIVE: 'assigned',
  LOGGED_IN: 'loggedIn',
  PAUSED: 'paused',
} as const
export type QueueTableColumn = (typeof QueueTableColumn)[keyof typeof QueueTableColumn]

/**
 * Unlike the columns' ids, those of the groups must differ between the tables, because `groupHelp`
 * keeps both kinds in one object.
 */
export const AgentTableGroup = {
  AGENT_DETAILS: 'agent-details',
  AGENT_STATE: 'agent-state',
  DAILY_STATS: 'agent-daily-stats',
  ACTIVE_CONVERSATIONS: 'agent-active-conversations',
} as const
export type AgentTableGroup = (typeof AgentTableGroup)[keyof typeof AgentTableGroup]

export const QueueTableGroup = {
  QUEUE_DETAILS: 'queue-details',
  DAILY_STATS: 'queue-daily-stats',
  CURRENT_CONVERSATIONS: 'queue-current-conversations',
  AGENTS: 'queue-agents',
} as const
export type QueueTableGroup = (typeof QueueTableGroup)[keyof typeof QueueTableGroup]
