// What the composer of a conversation holds before it is sent.
import { drafts } from '#ui/foundation/drafts.ts'

export class SmsDraftMessage {
  content = ''
  /** Each message has a list of its own, which may still be filled when the message is sent. */
  files: File[] = []
}

export function isDrafted(sessionId: string): boolean {
  const { content, files } = drafts.sms.get(sessionId) ?? new SmsDraftMessage()
  return content.trim() !== '' || files.length > 0
}
