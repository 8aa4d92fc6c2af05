// Keeps the messages that the user has sent and the SMS server has not taken yet. The local store has their texts, too,
// but its file is written later.
import { keptList } from '#ui/state/keptList.ts'
import { hasTexts } from '#ui/foundation/checks.ts'
import { drafts } from '#ui/foundation/drafts.ts'
import { SmsDraftMessage } from '#ui/sms/records/draft.ts'
import { readMessage, type MessageFields, type SMSMessage } from '#ui/sms/records/sms.ts'

const isMessage = (value: unknown): value is MessageFields =>
  hasTexts(value, 'uid', 'session_id', 'message') && Number.isInteger(value.timestamp)

const { read, write } = keptList('sms-untaken-', isMessage)

export const keepUntaken = (message: SMSMessage): void =>
  write([
    ...read().filter(({ uid }) => uid !== message.uid),
    { ...message, timestamp: Number(message.timestamp) },
  ])

export const untakenOf = (sessionId: string): SMSMessage[] =>
  read()
    .filter(({ session_id }) => session_id === sessionId)
    .map(readMessage)

export const forgetUntaken = (uid: string): void => write(read().filter((message) => message.uid !== uid))

/** Whether the user has written something in the conversation that the server doesn't have. */
export function hasUnsent(sessionId: string): boolean {
  const { content, files } = drafts.sms.get(sessionId) ?? new SmsDraftMessage()
  const messages = [...drafts.smsUnsent.values(), ...read()]
  return (
    content.trim() !== '' || files.length > 0 || messages.some(({ session_id }) => session_id === sessionId)
  )
}

export function forgetUnsent(sessionId: string): void {
  // An open composer may be using the draft, so it is emptied and not replaced.
  Object.assign(drafts.sms.get(sessionId) ?? {}, new SmsDraftMessage())
  for (const [uid, { session_id }] of drafts.smsUnsent)
    if (session_id === sessionId) drafts.smsUnsent.delete(uid)
  write(read().filter(({ session_id }) => session_id !== sessionId))
}

/** Called at a sign-out. */
export const forgetAllUntaken = (): void => write([])
