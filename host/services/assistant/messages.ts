// Chats as an assistant reads them: plain lines of Markdown.
import { formatDate, formatTime, nsToDate } from '#host/services/assistant/dates.ts'
import type { MessageRow, SessionRow } from '#host/services/assistant/history.ts'
import { joinLines, type McpContacts } from '#host/types/assistant.ts'

/** Whose chats these are, and what their people are called. */
export interface ChatContext {
  contacts: McpContacts
  userId: string
}

type Contact = McpContacts[string]

/** Ids come from the server: one may be called "constructor". */
export const contactOf = (userId: string | null, contacts: McpContacts): Contact | undefined =>
  userId !== null && Object.hasOwn(contacts, userId) ? contacts[userId] : undefined

const describeContact = ({ name, extension }: Contact): string => `${name} (ext. ${extension})`

/** A message's time, such as "2026-03-05 14:30". */
export function formatWhen(timestamp: string): string {
  const instant = nsToDate(timestamp)
  return `${formatDate(instant)} ${formatTime(instant)}`
}

export const nameOfSession = (
  { type, remote, group_name }: Pick<SessionRow, 'type' | 'remote' | 'group_name'>,
  contacts: McpContacts,
): string => {
  if (type !== 'chat') return group_name || 'Unnamed group'
  const contact = contactOf(remote, contacts)
  return contact ? describeContact(contact) : `User ${remote || 'unknown'}`
}

export const buildSessionLabel = (
  session: Pick<SessionRow, 'type' | 'remote' | 'group_name'>,
  contacts: McpContacts,
): string => `${session.type === 'chat' ? 'Chat with' : 'Group:'} ${nameOfSession(session, contacts)}`

function parse(text: unknown): unknown {
  try {
    return typeof text === 'string' ? JSON.parse(text) : text
  } catch {
    return undefined
  }
}

const memberOf = (value: unknown, name: string): unknown =>
  typeof value === 'object' && value !== null ? Reflect.get(value, name) : undefined

function describeFile(body: string): string {
  const outer = parse(body)
  const record = parse(memberOf(outer, 'content') || outer)
  if (typeof record !== 'object' || record === null) return '[File]'
  const name = memberOf(record, 'name')
  return `[File: ${typeof name === 'string' && name ? name : 'unknown'}]`
}

function formatMessageBody({ type, body }: Pick<MessageRow, 'type' | 'body'>): string {
  if (type === 'event') return '[System event]'
  if (type === 'voice') return '[Voice message]'
  if (type === 'file') return describeFile(body)
  const content = type === 'mention' ? memberOf(parse(body), 'content') : undefined
  return typeof content === 'string' && content ? content : body
}

export function formatMessage(row: MessageRow, { contacts, userId }: ChatContext): string {
  const sender = row.from === userId ? 'Me' : (contactOf(row.from, contacts)?.name ?? `User ${row.from}`)
  return `[${formatWhen(row.timestamp)}] **${sender}**: ${formatMessageBody(row)}`
}

export const formatMessages = (rows: readonly MessageRow[], header: string, context: ChatContext): string =>
  joinLines([
    header,
    '',
    ...(rows.length ? rows.map((row) => formatMessage(row, context)) : ['No messages found.']),
  ])
