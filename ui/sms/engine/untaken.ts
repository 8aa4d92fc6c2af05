// The texts that the SMS server has not taken yet. The local store has them, too, but its file is written later.
import { keptList } from '#ui/chat/engine/keptList.ts'
import { hasTexts } from '#ui/foundation/checks.ts'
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

/** At a sign-out. */
export const forgetAllUntaken = (): void => write([])
