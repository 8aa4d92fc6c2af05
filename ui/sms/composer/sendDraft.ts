// Sends what a composer holds, with the files that are still being made smaller. It belongs to no screen.
import { areComplete, draftOf } from '#ui/sms/composer/attachments.ts'
import { composeMessage } from '#ui/sms/engine/sending.ts'
import { SmsAPI } from '#ui/sms/engine/smsApi.ts'

/** @param text with the footer */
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
  // Not without what was meant to go with it. The next message may have been begun.
  const draft = draftOf(sessionId)
  draft.content = [content, draft.content].filter(Boolean).join('\n')
  draft.files.unshift(...files)
}
