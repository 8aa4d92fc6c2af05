// Short ways for single engines to their tables of the message store that is open.
import type { MeetingHistoryMessage, MeetingHistoryParticipant } from '#ui/meetings/records/history.ts'
import type { StoredSmsConversation, StoredSmsMessage } from '#ui/sms/records/sms.ts'
import { DatabaseServiceFactory } from '#ui/storage/databaseServiceFactory.ts'

const store = () => DatabaseServiceFactory.get()

export const ParticipantSQLiteService = {
  get: async (sessionId: string) => store().getParticipants(sessionId),
  add: async (sessionId: string, userId: string) => store().addParticipant(sessionId, userId),
  addMultiple: async (sessionId: string, participants: { user_id: string }[]) =>
    store().addParticipants(sessionId, participants),
  delete: async (sessionId: string, userId: string) => store().deleteParticipant(sessionId, userId),
  clear: async (sessionId: string) => store().clearParticipants(sessionId),
}

export const MeetingMessageSQLiteService = {
  addMeetingMessages: async (messages: MeetingHistoryMessage[]) => store().addMeetingMessages(messages),
  getMeetingMessages: async (page: { meetingId: string; page: number }) => store().getMeetingMessages(page),
  deleteMeetingMessages: async (meetingId: string) => store().deleteMeetingMessages(meetingId),
}

export const MeetingParticipantSQLiteService = {
  getMeetingParticipants: async (meetingId: string) => store().getMeetingParticipants(meetingId),
  addMeetingParticipants: async (meetingId: string, participants: MeetingHistoryParticipant[]) =>
    store().addMeetingParticipants(meetingId, participants),
  deleteMeetingParticipants: async (meetingId: string) => store().deleteMeetingParticipants(meetingId),
}

export const SmsMessageSQLiteService = {
  getMessageById: async (uid: string) => store().getSmsMessageById(uid),
  getMessagesBySessionId: async (sessionId: string) => store().getSmsMessagesBySessionId(sessionId),
  getOlderMessages: async (sessionId: string, oldestMessage?: { timestamp: bigint }) =>
    store().getOlderSmsMessages({ sessionId, oldestTimestamp: oldestMessage?.timestamp ?? 0n }),
  updateMessages: async (messages: StoredSmsMessage[]) => store().upsertSmsMessages(messages),
  deleteMessage: async (uid: string) => store().deleteSmsMessage(uid),
  getSessionLastMessageTimestamp: async (sessionId: string) =>
    store().getSmsSessionLastMessageTimestamp(sessionId),
  saveSessionLastMessageTimestamp: async (sessionId: string, timestamp: bigint) =>
    store().updateSmsSessionLastMessageTimestamp(sessionId, timestamp),
}

export const SmsSessionSQLiteService = {
  getTimestamp: async () => store().getSmsTimestamp(),
  updateTimestamp: async (timestamp: bigint) => store().updateSmsTimestamp(timestamp),
  getSessionById: async (id: string) => store().getSmsSessionById(id),
  getAllSessions: async () => store().getAllSmsSessions(),
  updateSessionsAndSaveTimestamp: async (conversations: StoredSmsConversation[], timestamp: bigint) =>
    store().updateSmsSessionsAndSaveTimestamp(conversations, timestamp),
  updateSessions: async (conversations: StoredSmsConversation[]) => store().updateSmsSessions(conversations),
  updateSession: async (conversation: StoredSmsConversation) => store().updateSmsSession(conversation),
  deleteSessions: async (ids: string[]) => store().deleteSmsSessions(ids),
  deleteSession: async (conversation: StoredSmsConversation) => store().deleteSmsSession(conversation),
}
