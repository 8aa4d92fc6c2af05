// When something happened that the chat server tells.
import { nowTimestamp } from '#ui/chat/records/message.ts'
import { isTimestamp } from '#ui/chat/records/serverRecords.ts'

/** Some events have no time of their own: an edit has that of the edit, and any other one has just happened. */
export function timeOf({ timestamp, edited_timestamp }: Readonly<Record<string, unknown>>): bigint {
  const time = timestamp ?? edited_timestamp
  return isTimestamp(time) ? BigInt(time) : nowTimestamp()
}
