// Stores the chat and the participants of meetings that are over, each as JSON.
import {
  MEETING_MESSAGES_LIMIT,
  type MeetingHistoryMessage,
  type MeetingHistoryParticipant,
} from '#ui/meetings/records/history.ts'
import { instantOf } from '#ui/meetings/records/meeting.ts'
import { toJson } from '#ui/storage/json.ts'
import { CallHistoryTable } from '#ui/storage/tables/callHistory.ts'
import { text } from '#ui/storage/tables/messageRows.ts'

const meetingMessagesInsert = `INSERT OR REPLACE INTO meeting_messages (message_id, meeting_id, timestamp, data)
  VALUES (?, ?, ?, ?)`
const meetingMessagesGet = `SELECT data FROM meeting_messages WHERE meeting_id = ?
  ORDER BY timestamp DESC, rowid DESC LIMIT ? OFFSET ?`
const meetingMessagesDelete = 'DELETE FROM meeting_messages WHERE meeting_id = ?'
const meetingParticipantsInsert =
  'INSERT OR REPLACE INTO meeting_participants (meeting_id, uuid, data) VALUES (?, ?, ?)'
const meetingParticipantsGet = 'SELECT data FROM meeting_participants WHERE meeting_id = ?'
const meetingParticipantsDelete = 'DELETE FROM meeting_participants WHERE meeting_id = ?'

export abstract class MeetingTables extends CallHistoryTable {
  addMeetingMessages(messages: MeetingHistoryMessage[]): Promise<void> {
    const rows = messages.map((message) => [
      message.message_id,
      message.meeting_id,
      // One message without a readable date must not keep the others out.
      instantOf(message.created_at).getTime() || 0,
      toJson(message),
    ])
    return this.attempt('Error adding meeting messages', undefined, () =>
      this.writeEach(meetingMessagesInsert, rows),
    )
  }

  /** Pages are counted from the newest message, as the meeting server counts them. */
  getMeetingMessages({
    meetingId,
    page,
  }: {
    meetingId: string
    page: number
  }): Promise<MeetingHistoryMessage[]> {
    return this.attempt('Error getting meeting messages', [], async () => {
      const params = [meetingId, MEETING_MESSAGES_LIMIT, page * MEETING_MESSAGES_LIMIT]
      const rows = await this.query(meetingMessagesGet, params)
      return rows.map(({ data }) => JSON.parse(text(data)) as MeetingHistoryMessage).reverse()
    })
  }

  deleteMeetingMessages(meetingId: string): Promise<void> {
    return this.attemptWrite('Error deleting meeting messages', meetingMessagesDelete, [meetingId])
  }

  getMeetingParticipants(meetingId: string): Promise<MeetingHistoryParticipant[]> {
    return this.attempt('Error getting meeting participants', [], async () => {
      const rows = await this.query(meetingParticipantsGet, [meetingId])
      return rows.map(({ data }) => JSON.parse(text(data)) as MeetingHistoryParticipant)
    })
  }

  addMeetingParticipants(meetingId: string, participants: MeetingHistoryParticipant[]): Promise<void> {
    const rows = participants.map((participant) => [
      meetingId,
      participant.uuid,
      toJson({ ...participant, meeting_id: meetingId }),
    ])
    return this.attempt('Error adding meeting participants', undefined, () =>
      this.writeEach(meetingParticipantsInsert, rows),
    )
  }

  deleteMeetingParticipants(meetingId: string): Promise<void> {
    return this.attemptWrite('Error deleting meeting participants', meetingParticipantsDelete, [meetingId])
  }
}
