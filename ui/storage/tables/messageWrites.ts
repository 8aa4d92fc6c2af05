// Stores chat messages and changes them. Most callers don't wait for a single write, so its failure is only logged; a
// bulk load says when it failed, because the sender is told next that the messages have arrived.
import { MessageStatus, statusesBefore, type MessageRecord } from '#ui/chat/records/message.ts'
import { logger } from '#ui/foundation/logger.ts'
import { nextTask } from '#ui/foundation/nextTask.ts'
import type { Side } from '#ui/storage/databaseService.ts'
import { isUnderWay } from '#ui/storage/schema/indexes.ts'
import { chunks, insertRows, placeholders, ROWS_IN_STATEMENT } from '#ui/storage/tables/connection.ts'
import { MessageReads } from '#ui/storage/tables/messageReads.ts'
import { messageColumns, messageValues } from '#ui/storage/tables/messageRows.ts'
import { calculateRate, msSince, startTimer } from '#ui/storage/timing.ts'

const changedColumns = messageColumns.slice(1)

const intoMessages = `INSERT INTO messages (${messageColumns.join(', ')})`
// A new row changes the stored one. Replacing that instead would leave its words in the full-text index.
const newRowWins = `ON CONFLICT (id) DO UPDATE SET ${changedColumns.map((name) => `${name} = excluded.${name}`).join(', ')}`
const insertMessage = `${intoMessages} VALUES (${placeholders(messageColumns)}) ${newRowWins}`
const updateMsg = `UPDATE messages SET ${changedColumns.map((name) => `${name} = ?`).join(', ')} WHERE id = ?`
const updateStatus = 'UPDATE messages SET status = ? WHERE id = ?'
const updateStatusUnlessSeen = `${updateStatus} AND status <> '${MessageStatus.SEEN}'`
const updateStatusAndTimestamp = 'UPDATE messages SET status = ?, timestamp = ? WHERE id = ?'
const updateEditStatus = 'UPDATE messages SET edited_timestamp = ?, type = ?, body = ? WHERE id = ?'
const setThreadRoot = 'UPDATE messages SET thread_root = ? WHERE id = ?'
const clearSessionMsgs = "DELETE FROM messages WHERE session_id = ? AND thread_id = ''"
const clearAllSessionAndThreadMsgs = 'DELETE FROM messages WHERE session_id = ?'
const clearFromThread = 'DELETE FROM messages WHERE thread_id = ?'
const deleteMsg = 'DELETE FROM messages WHERE id = ?'
const asDeleted = "UPDATE messages SET deleted = 1, body = '', edited_timestamp = NULL"

// The earlier messages of the same list that had got less far: one that failed stays failed.
const updateEarlierStatus = `UPDATE messages SET status = ?
  FROM (SELECT session_id, thread_id, timestamp FROM messages WHERE id = ?) AS named
  WHERE messages.session_id = named.session_id AND messages.thread_id = named.thread_id
    AND messages.timestamp <= named.timestamp AND ${isUnderWay} AND status <> ?`

export abstract class MessageWrites extends MessageReads {
  /** How many messages a bulk load stores together, and the pause that lets the page do other things in between. */
  protected abstract readonly bulkLoad: { engine: string; batchSize: number; pauseMs: number }
  /** How many bulk loads are running. */
  protected insertMessagesConcurrency = 0

  async add(message: MessageRecord): Promise<void> {
    const values = messageValues(message)
    if (values) await this.attemptWrite('Error on inserting messages', insertMessage, values)
  }

  async addIfSessionMessagesAreStored(message: MessageRecord): Promise<void> {
    if (await this.peek(message.session_id)) await this.add(message)
  }

  addMultiple(messages: MessageRecord[]): Promise<void> {
    return this.insertMessages(messages)
  }

  /** Stores the messages in smaller batches: a synchronisation has hundreds of them, and the user goes on working. */
  addSynchronised(messages: MessageRecord[]): Promise<void> {
    return this.insertMessages(messages, this.bulkLoad.batchSize / 2)
  }

  async insertMessages(messages: MessageRecord[] = [], batchSize = this.bulkLoad.batchSize): Promise<void> {
    const { engine, pauseMs } = this.bulkLoad
    const total = startTimer()
    const count = messages.length
    const totalBatches = Math.ceil(count / batchSize)
    this.insertMessagesConcurrency++
    logger.database.debug('Starting bulk insert', { count, concurrent: this.insertMessagesConcurrency })
    let batch = 1
    try {
      for (; batch <= totalBatches; batch++) {
        if (batch > 1) await (pauseMs ? new Promise((resolve) => setTimeout(resolve, pauseMs)) : nextTask())
        const started = performance.now()
        const slice = messages.slice((batch - 1) * batchSize, batch * batchSize)
        const rows = slice.map(messageValues).filter((values) => values !== null)
        const statements = chunks(rows, ROWS_IN_STATEMENT).map((some) =>
          insertRows(intoMessages, some, newRowWins),
        )
        await this.writeBatch(statements)
        const durationMs = msSince(started)
        logger.database.debug('Batch completed', { batch, totalBatches, batchSize: slice.length, durationMs })
      }
    } catch (error) {
      logger.database.error('Error in bulk insert', { batch, totalBatches, error: String(error) })
      throw error
    } finally {
      this.insertMessagesConcurrency--
    }
    const totalMs = total.elapsedMs()
    const msgPerSec = calculateRate(count, totalMs)
    const summary = { engine, count, totalMs, msgPerSec, batches: totalBatches }
    logger.database.info('insertMessages: bulk insert finished', summary)
  }

  /** Changes a message that is stored; one that isn't stays away, since its neighbours would be missing. */
  update(message: MessageRecord): Promise<void> {
    return this.updateMessages([message])
  }

  updateMessages(messages: MessageRecord[]): Promise<void> {
    const rows = messages.flatMap((message) => {
      const status = message.body.status || MessageStatus.SENT
      const [id, ...values] = messageValues({ ...message, body: { ...message.body, status } }) ?? []
      return id === undefined ? [] : [[...values, id]]
    })
    return this.attempt('Error on updating message', undefined, () => this.writeEach(updateMsg, rows))
  }

  updateStatus(messageId: string, status: string, timestamp?: bigint): Promise<void> {
    const failure = 'SQL error on updating message status'
    return timestamp
      ? this.attemptWrite(failure, updateStatusAndTimestamp, [status, String(timestamp), messageId])
      : this.attemptWrite(failure, updateStatus, [status, messageId])
  }

  advanceStatus(messageIds: string[], status: string, timestamp?: bigint): Promise<void> {
    const before = statusesBefore(status)
    const sql = `UPDATE messages SET timestamp = coalesce(?, timestamp),
      status = iif(status IN (${placeholders(before)}), ?, status) WHERE id = ?`
    const rows = messageIds.map((id) => [timestamp ? String(timestamp) : null, ...before, status, id])
    return this.attempt('SQL error on updating message status', undefined, () => this.writeEach(sql, rows))
  }

  updateStatusCumulative(messageId: string, status: string, side?: Side): Promise<void> {
    const ofSide = side ? ` AND origin ${side.own ? '=' : '<>'} ?` : ''
    const user = side ? [side.userId] : []
    const statements = [{ sql: updateStatusUnlessSeen + ofSide, params: [status, messageId, ...user] }]
    if (status === MessageStatus.DELIVERED || status === MessageStatus.SEEN)
      statements.push({ sql: updateEarlierStatus + ofSide, params: [status, messageId, status, ...user] })
    return this.attempt('SQL error on cumulative updating messages status', undefined, () =>
      this.writeBatch(statements),
    )
  }

  updateEditStatus(messageId: string, content: string, timestamp: bigint, newType: string): Promise<void> {
    const params = [String(timestamp), newType, content, messageId]
    return this.attemptWrite('SQL error on editing message', updateEditStatus, params)
  }

  setThreadRoot(messageId: string, isRoot: boolean): Promise<void> {
    return this.attemptWrite('SQL error on marking a thread’s root', setThreadRoot, [
      Number(isRoot),
      messageId,
    ])
  }

  clear(sessionId: string, clearThreadMessages = false): Promise<void> {
    const statement = clearThreadMessages ? clearAllSessionAndThreadMsgs : clearSessionMsgs
    const failure = 'SQL error on deleting session messages'
    return this.attemptWrite(failure, statement, [sessionId], { sessionId }, 'Clear session messages')
  }

  clearFromThread(threadId: string, timestamp?: bigint): Promise<void> {
    const failure = 'SQL error on deleting thread messages'
    return timestamp === undefined
      ? this.attemptWrite(failure, clearFromThread, [threadId])
      : this.attemptWrite(failure, `${clearFromThread} AND timestamp < ?`, [threadId, String(timestamp)])
  }

  remove(messageId: string): Promise<void> {
    const failure = 'SQL error on deleting message'
    return this.attemptWrite(failure, deleteMsg, [messageId], { messageId }, 'Delete message')
  }

  markAsDeletedIfExists(messageId: string): Promise<void> {
    const failure = 'SQL error on marking message deleted'
    const statement = `${asDeleted} WHERE id = ?`
    return this.attemptWrite(failure, statement, [messageId], { messageId }, 'Mark message deleted')
  }

  async markMultipleAsDeletedForSession(sessionId: string, messageIds: string[]): Promise<void> {
    if (messageIds.length === 0) return
    const statement = `${asDeleted} WHERE session_id = ? AND id IN (${placeholders(messageIds)})`
    const failure = { error: 'Error marking messages deleted for session' }
    await this.attemptWrite(failure, statement, [sessionId, ...messageIds], { sessionId })
  }
}
