// Keeps only the file messages whose name was searched for: their stored text holds more than the name.
import { MessageType, type Message } from '#ui/chat/records/message.ts'
import { isRecord } from '#ui/foundation/checks.ts'
import { isPhrase } from '#ui/storage/search/searchQuery.ts'

export function filterFileMessagesByName(messages: Message[], patterns: string[]): Message[] {
  if (patterns.length === 0) return messages
  return messages.filter((message) => {
    if (message.type !== MessageType.FILE) return true
    const { content } = message.body
    const name = isRecord(content) && typeof content.name === 'string' ? content.name.toLowerCase() : ''
    return patterns
      .map((pattern) => pattern.trim().toLowerCase())
      .some((pattern) => (isPhrase(pattern) ? name === pattern.slice(1, -1) : name.includes(pattern)))
  })
}
