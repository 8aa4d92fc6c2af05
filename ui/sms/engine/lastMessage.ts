// Finds the message that stands for a conversation in the list, when its last one may be gone.
import { changeSession, messagesBefore } from '#ui/sms/engine/storage.ts'
import type { SMSMessage } from '#ui/sms/records/sms.ts'

const END_OF_TIME = 2n ** 63n - 1n

async function newestBefore(sessionId: string, timestamp: bigint): Promise<SMSMessage | null> {
  const page = await messagesBefore(sessionId, timestamp)
  const oldest = page.at(-1)
  return page.find(({ deleted }) => !deleted) ?? (oldest ? newestBefore(sessionId, oldest.timestamp) : null)
}

export async function findAndSetLastMessageInSession(id: string): Promise<void> {
  await changeSession({ id, last_message: await newestBefore(id, END_OF_TIME) })
}
