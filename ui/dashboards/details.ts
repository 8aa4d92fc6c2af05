// The way from a figure of the wallboard to the table of what it counts.
import type { InjectionKey } from 'vue'

/** By the dashboard's id: its table, and the column of that with the ring group or queue. */
export const detailTables = {
  'live-calls': { tableId: 'live-calls', columnId: 'ergName' },
  members: { tableId: 'members-table', columnId: 'erg' },
  'active-conversations': { tableId: 'active-conversations', columnId: 'queues' },
} as const
export type DetailTable = keyof typeof detailTables

/**
 * Opens a dashboard, with its table filtered by the name of a ring group or queue. Without a name the table keeps its
 * filters.
 */
export const showDetailsKey: InjectionKey<(id: DetailTable, name?: string) => void> = Symbol('showDetails')
