// Sends what a composer holds, once its files have been made smaller. That goes on when the user leaves the
// conversation.
import { areComplete, draftOf } from '#ui/sms/composer/attachments.ts'
import { composeMessage } from '#ui/sms/engine/sending.ts'
import { SmsAPI } from '#ui/sms/engine/smsApi.ts'

/** @param text the text to send, with the company's footer */
export async function sendDraft(sessionId: string, text: string): Promise<void> {
  const { content, files } = draftOf(sessionId)
  Object.assign(draftOf(sessionId), { content: '', files: [] })
  if (await areComplete(files)) {
    const records = files.map((file) => ({
      id: null,
      name: file.name,
      size: file.size,
      type: file.type,
      content: file,
    }))
    await SmsAPI.sendMessage(composeMessage(sessionId, text, records))
    return
  }
  // Some files were left out, so nothing is sent and the draft comes back. The user may have begun the next message
  // there.
  const draft = draftOf(sessionId)
  draft.content = [content, draft.content].filter(Boolean).join('\n')
  draft.files.unshift(...files)
}
