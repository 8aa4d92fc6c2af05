// A conversation's messages: what has changed since they were stored, and the older ones.
import { MessagesFetchDirection } from '#ui/chat/chat.wire.ts'
import { emitter, SMSEventsInternal } from '#ui/sms/engine/emitter.ts'
import { ask, isAwaited, tell } from '#ui/sms/engine/requests.ts'
import { failLostMessages, unsentMessagesOf } from '#ui/sms/engine/sending.ts'
import {
  findMessage,
  inTurn,
  messagesBefore,
  storedMessages,
  storedSessions,
} from '#ui/sms/engine/storage.ts'
import { findAndSetLastMessageInSession } from '#ui/sms/engine/lastMessage.ts'
import {
  oldestFirst,
  readMessage,
  SMS_FETCH_MORE_MESSAGES_LIMIT,
  type SMSMessage,
} from '#ui/sms/records/sms.ts'
import { fetchedMessagesLimit, SMSActions, SMSMessageStatus, type WireMessage } from '#ui/sms/sms.wire.ts'
import { commit, store } from '#ui/state/store.ts'

const { UP, DOWN } = MessagesFetchDirection
const { MESSAGES_FETCHED, MESSAGES_UPDATED, FETCH_MORE_MESSAGES_IN_SESSION, MESSAGES_FULLY_SYNCED } =
  SMSEventsInternal

/** The time after which the user gets to see what is stored, if no answer has come. */
const timeout = 10_000

/** The conversation's messages, the oldest first. Deleted ones are among them, and those whose upload has failed. */
export async function getSessionMessages(sessionId: string): Promise<SMSMessage[]> {
  let messages: SMSMessage[] = []
  await inTurn('the reading of a conversation', async () => {
    messages = (await storedMessages.getMessagesBySessionId(sessionId)).map(readMessage)
    if (store.state.sms.sessionsSynced.has(sessionId)) await failLostMessages(sessionId, messages)
  })
  return [...messages, ...unsentMessagesOf(sessionId)].sort(oldestFirst)
}

/**
 * Brings the stored messages up to date. An event tells when that has ended, also if it has failed: then the next
 * opening tries again.
 */
export function syncMessages(session_id: string): void {
  if (store.state.sms.sessionsSyncing.has(session_id)) return
  commit('sms/ADD_TO_SYNCING_SESSIONS', session_id)
  void inTurn('a synchronisation of messages', async () => {
    const cursor = await storedMessages.getSessionLastMessageTimestamp(session_id)
    const last = (await storedSessions.getSessionById(session_id))?.last_message
    if (cursor) fetchUpdates(session_id, cursor)
    else fetchFirstPage(session_id, last && readMessage(last))
  })
}

function fetchUpdates(session_id: string, cursor: bigint): void {
  ask(
    SMSActions.MESSAGE_UPDATES,
    { session_id, direction: DOWN, timestamp: cursor },
    {
      timeout,
      async answered({ messages }) {
        const page = await storePage(messages)
        reportAsDelivered(page, session_id)
        const newest = page.at(-1)?.timestamp ?? cursor
        if (newest > cursor) await storedMessages.saveSessionLastMessageTimestamp(session_id, newest)
        if (newest > cursor && page.length >= fetchedMessagesLimit) fetchUpdates(session_id, newest)
        else await finishSync(session_id, MESSAGES_UPDATED)
      },
      refused: () => endSync(session_id, MESSAGES_UPDATED),
    },
  )
}

function fetchFirstPage(session_id: string, start?: SMSMessage | null, newestSoFar?: bigint): void {
  const timestamp = start?.timestamp ?? null
  ask(
    SMSActions.SYNC_MESSAGES,
    { session_id, direction: timestamp ? UP : DOWN, timestamp },
    {
      timeout,
      async answered({ messages }) {
        const page = await storePage(messages)
        // Some servers leave out the message from which they were asked.
        if (start && !(await findMessage(start.uid))) await storedMessages.updateMessages([start])
        reportAsDelivered(page, session_id)
        const newest = newestSoFar ?? (page.at(-1) ?? start)?.timestamp
        const oldest = page.length >= fetchedMessagesLimit ? page[0] : undefined
        // Messages that came by events at an earlier time may be stored further back. The pages go on until they meet
        // these, so that no gap is left.
        if (
          oldest &&
          oldest.timestamp !== timestamp &&
          (await messagesBefore(session_id, oldest.timestamp)).length > 0
        ) {
          fetchFirstPage(session_id, oldest, newest)
          return
        }
        if (newest) await storedMessages.saveSessionLastMessageTimestamp(session_id, newest)
        if (newest && isBehind(session_id, newest)) fetchUpdates(session_id, newest)
        else await finishSync(session_id, MESSAGES_FETCHED)
      },
      refused: () => endSync(session_id, MESSAGES_FETCHED),
    },
  )
}

/**
 * Whether newer messages may be missing: after a restart a conversation may open before the list has heard of its last
 * ones.
 */
function isBehind(sessionId: string, newest: bigint): boolean {
  const last = store.getters['sms/getConversation'](sessionId)?.last_message
  return isAwaited(SMSActions.SYNC_CONVERSATIONS) || (!!last && last.timestamp > newest)
}

type SyncEnd = typeof MESSAGES_FETCHED | typeof MESSAGES_UPDATED

async function finishSync(sessionId: string, event: SyncEnd): Promise<void> {
  await findAndSetLastMessageInSession(sessionId)
  commit('sms/ADD_TO_SYNCED_SESSIONS', sessionId)
  endSync(sessionId, event)
}

function endSync(sessionId: string, event: SyncEnd): void {
  commit('sms/REMOVE_FROM_SYNCING_SESSIONS', sessionId)
  emitter.emit(event, sessionId)
}

/** Stores the messages of a reply, and gives them with the oldest first. */
async function storePage(records: WireMessage[]): Promise<SMSMessage[]> {
  const page = records.map(readMessage).sort(oldestFirst)
  // A failed message that was sent again is deleted in the local store, even if the server lets nobody delete it. It
  // must stay deleted.
  for (const failed of page.filter(({ status }) => status === SMSMessageStatus.FAILED))
    failed.deleted ||= (await findMessage(failed.uid))?.deleted ?? false
  await storedMessages.updateMessages(page)
  return page
}

function reportAsDelivered(page: SMSMessage[], session_id: string): void {
  const message_ids = page.filter(({ status }) => status === SMSMessageStatus.SENT).map(({ uid }) => uid)
  if (message_ids.length > 0) tell(SMSActions.MESSAGE_DELIVERED, { session_id, message_ids })
}

/** Reads older messages: from the local store as long as it has any, then from the server. They come by an event. */
export function fetchMoreMessages(session_id: string, { timestamp }: SMSMessage): void {
  const announce = (page: SMSMessage[]) => emitter.emit(FETCH_MORE_MESSAGES_IN_SESSION, page, session_id)
  void inTurn('older messages', async () => {
    const stored = await messagesBefore(session_id, timestamp)
    if (stored.length > 0) announce(stored)
    else if (store.state.sms.sessionsFullySynced.has(session_id))
      emitter.emit(MESSAGES_FULLY_SYNCED, session_id)
    else
      ask(
        SMSActions.SYNC_MESSAGES,
        { session_id, direction: UP, timestamp },
        {
          actionid: FETCH_MORE_MESSAGES_IN_SESSION,
          timeout,
          async answered({ messages }) {
            const page = await storePage(messages)
            if (page.length < fetchedMessagesLimit) commit('sms/ADD_TO_FULLY_SYNCED_SESSIONS', session_id)
            announce(page.reverse().slice(0, SMS_FETCH_MORE_MESSAGES_LIMIT + 1))
          },
          refused: () => announce([]),
        },
      )
  })
}
