// The short call list and the missed-call count that this page keeps for each user when the PBX keeps none.
import { pageStorage } from '#ui/foundation/pageStorage.ts'
import type { CallHistoryItem } from '#ui/calls/records/callHistoryItem.ts'
import { parseJson } from '#ui/foundation/checks.ts'

const listKey = (userId: string) => `call-history-v2-${userId}`
const countKey = (userId: string) => `missed-calls-${userId}`

export const CallHistoryStorageService = {
  /** Nothing where no list was kept or what was kept is unreadable. */
  getCallHistory(userId: string): CallHistoryItem[] | undefined {
    const list = parseJson(pageStorage.getItem(listKey(userId)))
    return Array.isArray(list) ? (list as CallHistoryItem[]) : undefined
  },

  setCallHistory(userId: string, calls: CallHistoryItem[]): void {
    pageStorage.setItem(listKey(userId), JSON.stringify(calls))
  },

  getMissedCallsCount(userId: string): number {
    return Number(pageStorage.getItem(countKey(userId))) || 0
  },

  setMissedCallsCount(userId: string, count: number): void {
    pageStorage.setItem(countKey(userId), String(count))
  },
}
