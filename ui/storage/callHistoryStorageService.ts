// The short call list and the missed-call count that this page keeps for each user when the PBX keeps none.
import type { CallHistoryItem } from '#ui/calls/records/callHistoryItem.ts'

const listKey = (userId: string) => `call-history-v2-${userId}`
const countKey = (userId: string) => `missed-calls-${userId}`

export const CallHistoryStorageService = {
  /** Nothing where no list was kept or what was kept is unreadable. */
  getCallHistory(userId: string): CallHistoryItem[] | undefined {
    try {
      const list: unknown = JSON.parse(localStorage.getItem(listKey(userId)) ?? 'null')
      return Array.isArray(list) ? (list as CallHistoryItem[]) : undefined
    } catch {
      return undefined
    }
  },

  setCallHistory(userId: string, calls: CallHistoryItem[]): void {
    localStorage.setItem(listKey(userId), JSON.stringify(calls))
  },

  getMissedCallsCount(userId: string): number {
    return Number(localStorage.getItem(countKey(userId))) || 0
  },

  setMissedCallsCount(userId: string, count: number): void {
    localStorage.setItem(countKey(userId), String(count))
  },
}
