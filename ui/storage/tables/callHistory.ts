// Stores the calls that the PBX keeps for the user, each as JSON.
import { CallHistoryItem } from '#ui/calls/records/callHistoryItem.ts'
import { toJson } from '#ui/storage/json.ts'
import { readEach, text } from '#ui/storage/tables/messageRows.ts'
import { ParticipantTable } from '#ui/storage/tables/participants.ts'

const callHistoryGetAll = 'SELECT id, data FROM call_history ORDER BY timestamp DESC LIMIT 200'
const callHistoryUpsert = 'INSERT OR REPLACE INTO call_history (id, timestamp, data) VALUES (?, ?, ?)'
const callHistoryDeleteOlder = 'DELETE FROM call_history WHERE timestamp <= ?'
const callHistoryGetTimestamp = "SELECT value FROM sync WHERE key = 'call_history_timestamp'"
const callHistorySaveTimestamp = `INSERT INTO sync (key, value) VALUES ('call_history_timestamp', ?)
  ON CONFLICT (key) DO UPDATE SET value = excluded.value`

export abstract class CallHistoryTable extends ParticipantTable {
  getCallHistoryTimestamp(): Promise<number> {
    return this.attempt('Error getting call history timestamp', 0, async () =>
      Number((await this.query(callHistoryGetTimestamp))[0]?.value ?? 0),
    )
  }

  saveCallHistoryTimestamp(timestamp: number): Promise<void> {
    return this.write(callHistorySaveTimestamp, [timestamp])
  }

  getAllCallHistory(): Promise<CallHistoryItem[]> {
    return this.attempt('Error getting call history', [], async () => {
      const rows = await this.query(callHistoryGetAll)
      return readEach(rows, ({ data }) =>
        CallHistoryItem.copyConstruct(JSON.parse(text(data)) as CallHistoryItem),
      )
    })
  }

  addCallHistoryItem(call: CallHistoryItem): Promise<void> {
    return this.attemptWrite('Error adding call history item', callHistoryUpsert, callValues(call))
  }

  addMultipleCallHistoryItems(calls: CallHistoryItem[]): Promise<void> {
    return this.writeEach(callHistoryUpsert, calls.map(callValues))
  }

  deleteOlderCallHistory(timestamp: number): Promise<void> {
    return this.attemptWrite('Error deleting older call history', callHistoryDeleteOlder, [timestamp])
  }
}

const callValues = (call: CallHistoryItem) => [call.id, call.timestamp, toJson(call)]
