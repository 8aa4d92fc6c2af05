// The three views of the call history.
import type { CallHistoryItem } from '#ui/calls/records/callHistoryItem.ts'
import type { MessageKey } from '#ui/foundation/internationalisation.ts'

export const CallHistoryTab = { ALL: 1, MISSED: 2, DIALED: 3 } as const
export type CallHistoryTab = (typeof CallHistoryTab)[keyof typeof CallHistoryTab]

interface Filter {
  keeps: (call: CallHistoryItem) => boolean
  emptyText: MessageKey
}

export const filters: Record<CallHistoryTab, Filter> = {
  [CallHistoryTab.ALL]: { keeps: () => true, emptyText: 'call.no-calls' },
  [CallHistoryTab.MISSED]: { keeps: ({ missed }) => missed, emptyText: 'call.no-missed-calls' },
  [CallHistoryTab.DIALED]: { keeps: ({ outgoing }) => outgoing, emptyText: 'call.no-dialed-calls' },
}

/** The newest first. */
export const callsUnder = (tab: CallHistoryTab, calls: readonly CallHistoryItem[]): CallHistoryItem[] =>
  calls.filter(filters[tab].keeps).sort((a, b) => b.timestamp - a.timestamp)
