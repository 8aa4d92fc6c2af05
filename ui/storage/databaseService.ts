// The contract of the local message store: everything that the page keeps for the signed-in user, one object for all of it.
// What was written is there for every read at once. In a browser the file follows within a second: a page that ends before
// leaves it whole and a moment older, and the next synchronisation brings what it lacks.
// A message's id pages through a list: "before" and "after" leave the message itself out.
import type { ChatSession } from '#ui/chat/records/chatSession.ts'
import type { Message, MessageRecord } from '#ui/chat/records/message.ts'
import type { Thread } from '#ui/chat/records/thread.ts'
import type { MeetingHistoryMessage, MeetingHistoryParticipant } from '#ui/meetings/records/history.ts'
import type { StoredSmsConversation, StoredSmsMessage } from '#ui/sms/records/sms.ts'
import type { CallHistoryItem } from '#ui/calls/records/callHistoryItem.ts'

interface SettingOperations {
  getSettingValue(key: string): Promise<string | null>
  setSettingValue(key: string, value: string): Promise<void>
  deleteSettingValue(key: string): Promise<void>
}

/** The messages of a user, or those of everybody else. */
export interface Side {
  userId: string
  own: boolean
}

interface MessageOperations {
  /** The newest messages of a session's main list, or all of them; newest first. */
  get(sessionId: string, count?: number): Promise<Message[]>
  getBefore(sessionId: string, count: number, messageId: string): Promise<Message[]>
  getAfter(sessionId: string, count: number, messageId: string): Promise<Message[]>
  /** Holds the session's oldest message; empty when there is none. */
  getFirst(sessionId: string): Promise<Message[]>
  getById(messageId: string): Promise<Message | null>
  /** Those of them that are stored, in no order. */
  getByIds(messageIds: string[]): Promise<Message[]>
  /** Holds the newest event that says that the user was added to the group; empty when there is none. */
  getLastAddedEvent(sessionId: string): Promise<Message[]>
  /** The newest reply of each thread. */
  getLastThreadsMessages(): Promise<Message[]>
  /** Newest first. */
  getFromThread(threadId: string, count?: number, beforeMessageId?: string): Promise<Message[]>
  getAfterFromThread(threadId: string, count: number, messageId: string): Promise<Message[]>
  getThreadMessagesKeys(threadId: string): Promise<string[]>
  /** Whether anything of the session is stored. */
  peek(sessionId: string): Promise<boolean>

  add(message: Message): Promise<void>
  /** Rejects when not everything could be stored. */
  addMultiple(messages: MessageRecord[]): Promise<void>
  /** As `addMultiple`, but for one of the many loads of a synchronisation, through which the user goes on working. */
  addSynchronised(messages: MessageRecord[]): Promise<void>
  addIfSessionMessagesAreStored(message: Message): Promise<void>
  update(message: Message): Promise<void>
  /** All of them or none. */
  updateMessages(messages: Message[]): Promise<void>
  updateStatus(messageId: string, status: string, timestamp?: bigint): Promise<void>
  /** Gives the status to those of the messages that had got less far, and the time to all. */
  advanceStatus(messageIds: string[], status: string, timestamp?: bigint): Promise<void>
  /** Gives the status to the message and to those before it that had got less far; with a side, only to that side's. */
  updateStatusCumulative(messageId: string, status: string, side?: Side): Promise<void>
  updateEditStatus(messageId: string, content: string, timestamp: bigint, newType: string): Promise<void>
  setThreadRoot(messageId: string, isRoot: boolean): Promise<void>
  clear(sessionId: string, clearThreadMessages?: boolean): Promise<void>
  /** Deletes the replies older than the timestamp; without one, all. */
  clearFromThread(threadId: string, timestamp?: bigint): Promise<void>
  remove(messageId: string): Promise<void>
  markAsDeletedIfExists(messageId: string): Promise<void>
  markMultipleAsDeletedForSession(sessionId: string, messageIds: string[]): Promise<void>

  /** The hundred best matches, best first and then newest first. */
  searchForMessage(patterns: string[], includeVoice?: boolean): Promise<Message[]>
}

interface ThreadOperations {
  updateMultiple(threads: Thread[]): Promise<void>
  updateSingle(thread: Thread): Promise<void>
  getAll(): Promise<Thread[]>
  getMultipleBySessionId(sessionId: string): Promise<Thread[]>
  getThreadById(threadId: string): Promise<Thread | null>
  deleteAllFromSession(sessionId: string): Promise<void>
  deleteSingle(threadId: string): Promise<void>
  setUnreadCount(threadId: string, count: number): Promise<void>
  markAsMuted(threadId: string): Promise<void>
  markAsUnmuted(threadId: string): Promise<void>
  getSessionUnreadCount(sessionId: string): Promise<number>
  getTotalUnreadCount(): Promise<number>
}

interface SessionOperations {
  getAllSessions(): Promise<ChatSession[]>
  /** Has only the id, the pin timestamp and the group's participants hash; empty when it isn't stored. */
  getSession(sessionId: string): Promise<ChatSession>
  /** The ids of the sessions whose pinned message isn't among the stored ones. */
  getSessionsWithUnstoredPin(): Promise<string[]>
  insertSessions(sessions?: ChatSession[]): Promise<void>
  upsert(session: ChatSession): Promise<void>
  deleteMultiple(sessionIds?: string[]): Promise<void>
  /** Up to where the chat is synchronised; 0 for nothing yet. */
  getTimestamp(): Promise<bigint>
  updateMultipleAndSaveTimestamp(sessions: ChatSession[], timestamp: bigint): Promise<void>
  /** Forgets chats, threads and their timestamp, and nothing else. Rejects when that fails. */
  clearChats(): Promise<void>
}

interface ParticipantOperations {
  getParticipants(sessionId: string): Promise<{ user_id: string }[]>
  addParticipant(sessionId: string, userId: string): Promise<void>
  addParticipants(sessionId: string, participants: { user_id: string }[]): Promise<void>
  deleteParticipant(sessionId: string, userId: string): Promise<void>
  clearParticipants(sessionId: string): Promise<void>
}

interface CallHistoryOperations {
  getCallHistoryTimestamp(): Promise<number>
  /** Rejects when it isn't stored. */
  saveCallHistoryTimestamp(timestamp: number): Promise<void>
  /** The newest 200. */
  getAllCallHistory(): Promise<CallHistoryItem[]>
  addCallHistoryItem(call: CallHistoryItem): Promise<void>
  /** Rejects when they aren't stored. */
  addMultipleCallHistoryItems(calls: CallHistoryItem[]): Promise<void>
  /** Deletes the calls at or before a second. */
  deleteOlderCallHistory(timestamp: number): Promise<void>
}

interface MeetingOperations {
  addMeetingMessages(messages: MeetingHistoryMessage[]): Promise<void>
  /** Page 0 holds the newest messages; each page is oldest first. */
  getMeetingMessages(page: { meetingId: string; page: number }): Promise<MeetingHistoryMessage[]>
  deleteMeetingMessages(meetingId: string): Promise<void>
  getMeetingParticipants(meetingId: string): Promise<MeetingHistoryParticipant[]>
  addMeetingParticipants(meetingId: string, participants: MeetingHistoryParticipant[]): Promise<void>
  deleteMeetingParticipants(meetingId: string): Promise<void>
}

interface SmsOperations {
  getSmsTimestamp(): Promise<bigint>
  updateSmsTimestamp(timestamp: bigint): Promise<void>
  getSmsSessionById(sessionId: string): Promise<StoredSmsConversation | null>
  getAllSmsSessions(): Promise<StoredSmsConversation[]>
  updateSmsSessions(conversations: StoredSmsConversation[]): Promise<void>
  updateSmsSession(conversation: StoredSmsConversation): Promise<void>
  updateSmsSessionsAndSaveTimestamp(conversations: StoredSmsConversation[], timestamp: bigint): Promise<void>
  deleteSmsSessions(sessionIds: string[]): Promise<void>
  deleteSmsSession(conversation: StoredSmsConversation): Promise<void>
  getSmsMessageById(uid: string): Promise<StoredSmsMessage | null>
  /** Oldest first. */
  getSmsMessagesBySessionId(sessionId: string): Promise<StoredSmsMessage[]>
  /** Newest first. */
  getOlderSmsMessages(page: { sessionId: string; oldestTimestamp: bigint }): Promise<StoredSmsMessage[]>
  upsertSmsMessages(messages: StoredSmsMessage[]): Promise<void>
  deleteSmsMessage(uid: string): Promise<void>
  getSmsSessionLastMessageTimestamp(sessionId: string): Promise<bigint | null>
  updateSmsSessionLastMessageTimestamp(sessionId: string, timestamp: bigint): Promise<void>
}

export interface IDatabaseService
  extends
    SettingOperations,
    MessageOperations,
    ThreadOperations,
    SessionOperations,
    ParticipantOperations,
    CallHistoryOperations,
    MeetingOperations,
    SmsOperations {
  /** The name of the user's file. */
  readonly dbName: string
  /** Empties the file, for a synchronisation from the start. The service is of no use afterwards. */
  clearDatabase(): Promise<void>
}
