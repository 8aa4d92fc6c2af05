// Makes an outgoing message of the client proxy fit for the log: what people write, file names and credentials are hidden.
import { isRecord, parseRecord } from '#ui/foundation/checks.ts'

export const CONTENT_HIDDEN = '***Content hidden***'

type Fields = Record<string, unknown>

const credentials = ['password', 'pin', 'secret', 'token', 'api_token', 'webauth']
const listsOfMessages = ['chat_action_messages', 'chat_action_thread_messages']
const writtenByPeople = ['text', 'file', 'mention']

/** The text to log for the text of one message. What is no JSON object comes back as it is. */
export function sanitizeLogMessage(rawMessage: string): string {
  const message = parseRecord(rawMessage)
  if (!message) return rawMessage

  for (const name of credentials) hideText(message, name)
  hideBody(message)
  const names = [message.action, message.event].map((name) => (typeof name === 'string' ? name : ''))
  if (names.some((name) => name.startsWith('sms_'))) {
    hideText(message, 'message')
    for (const sms of recordsIn(message.messages)) hideText(sms, 'message')
  }
  if (names.some((name) => name.startsWith('chat_')) && isRecord(message.message))
    hideContent(message.message)
  if (listsOfMessages.includes(names[0] ?? ''))
    for (const listed of recordsIn(message.messages))
      if (writtenByPeople.includes(String(listed.type))) hideContent(listed)
  return JSON.stringify(message)
}

function hideText(fields: Fields, name: string): void {
  if (typeof fields[name] === 'string') fields[name] = CONTENT_HIDDEN
}

/** Hides the body of a message. Where that is a file, only its name is hidden. */
function hideBody(message: Fields): void {
  if (message.msg_type !== 'file' && message.msg_type !== 'voice') {
    hideText(message, 'body')
    return
  }
  const file = typeof message.body === 'string' ? parseRecord(message.body) : message.body
  if (isRecord(file)) message.body = { ...file, name: CONTENT_HIDDEN }
  else hideText(message, 'body')
}

function hideContent({ body }: Fields): void {
  if (isRecord(body) && 'content' in body) body.content = CONTENT_HIDDEN
}

const recordsIn = (list: unknown): Fields[] => (Array.isArray(list) ? list.filter(isRecord) : [])
