// The call history's tables of one user's store. Reads run together, each write runs alone.
import { logger } from '#ui/foundation/logger.ts'
import type { CallHistoryItem } from '#ui/calls/records/callHistoryItem.ts'
import type { IDatabaseService } from '#ui/storage/databaseService.ts'
import { DatabaseServiceFactory } from '#ui/storage/databaseServiceFactory.ts'
import { ReadWriteMutex } from '#ui/storage/locks/readWriteMutex.ts'

const mutex = new ReadWriteMutex()

export class CallHistorySQLiteService {
  #database: IDatabaseService | undefined

  getTimestamp(): Promise<number> {
    return mutex.dispatchRead(() => this.#store().getCallHistoryTimestamp())
  }

  async saveTimestamp(timestamp: number): Promise<void> {
    try {
      await mutex.dispatchWrite(() => this.#store().saveCallHistoryTimestamp(timestamp))
    } catch (error) {
      logger.database.warn('CallHistorySQLiteService.saveTimestamp failed', { error: String(error) })
    }
  }

  getAll(): Promise<CallHistoryItem[]> {
    return mutex.dispatchRead(() => this.#store().getAllCallHistory())
  }

  add(call: CallHistoryItem): Promise<void> {
    return mutex.dispatchWrite(() => this.#store().addCallHistoryItem(call))
  }

  /** Rejects when they aren't stored. */
  async addMultiple(calls: CallHistoryItem[]): Promise<void> {
    if (calls.length > 0) await mutex.dispatchWrite(() => this.#store().addMultipleCallHistoryItems(calls))
  }

  deleteOlder(timestamp: number): Promise<void> {
    return mutex.dispatchWrite(() => this.#store().deleteOlderCallHistory(timestamp))
  }

  /** The store that was open at the first request. What comes late mustn't reach the store of the next user. */
  #store(): IDatabaseService {
    return (this.#database ??= DatabaseServiceFactory.get())
  }
}
