// Stores who is in which group.
import { text } from '#ui/storage/tables/messageRows.ts'
import { SessionTable } from '#ui/storage/tables/sessions.ts'

const participantsGet = 'SELECT user_id FROM participants WHERE session_id = ?'
const participantsInsert = 'INSERT OR IGNORE INTO participants (session_id, user_id) VALUES (?, ?)'
const participantsDelete = 'DELETE FROM participants WHERE session_id = ? AND user_id = ?'
const participantsClear = 'DELETE FROM participants WHERE session_id = ?'

export abstract class ParticipantTable extends SessionTable {
  getParticipants(sessionId: string): Promise<{ user_id: string }[]> {
    return this.attempt(
      'Error getting participants',
      [],
      async () => {
        const rows = await this.query(participantsGet, [sessionId])
        return rows.map((row) => ({ user_id: text(row.user_id) }))
      },
      { sessionId },
    )
  }

  addParticipant(sessionId: string, userId: string): Promise<void> {
    return this.addParticipants(sessionId, [{ user_id: userId }])
  }

  addParticipants(sessionId: string, participants: { user_id: string }[]): Promise<void> {
    const rows = participants.map(({ user_id: userId }) => [sessionId, userId])
    return this.attempt(
      'Error adding participants',
      undefined,
      () => this.writeEach(participantsInsert, rows),
      { sessionId },
    )
  }

  deleteParticipant(sessionId: string, userId: string): Promise<void> {
    const params = [sessionId, userId]
    return this.attemptWrite('Error deleting participant', participantsDelete, params, { sessionId })
  }

  clearParticipants(sessionId: string): Promise<void> {
    return this.attemptWrite('Error clearing participants', participantsClear, [sessionId], { sessionId })
  }
}
