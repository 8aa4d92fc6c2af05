// Whether an agent takes conversations.

export const AgentState = { OFFLINE: 0, ONLINE: 1, PAUSED: 2, PAUSED_WITH_REASON: 3 } as const
export type AgentState = (typeof AgentState)[keyof typeof AgentState]
