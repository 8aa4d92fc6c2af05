// Which message tells the server that the user has read a chat. It stands for all before it.
import type { ChatSession } from '#ui/chat/records/chatSession.ts'
import { MessageStatus, type Message } from '#ui/chat/records/message.ts'

/** @param shown oldest first, up to the newest */
export function messageToAcknowledge(
  session: ChatSession,
  shown: readonly Message[],
  userId: string,
): Message | null | undefined {
  if (session.unread === 0) return session.marked_unread ? session.message : undefined
  const isIncoming = ({ deleted, isEventType, from, thread_id }: Message) =>
    !deleted && !isEventType && from !== userId && !thread_id
  const last = shown.at(-1)
  if (!last || isIncoming(last)) return last
  if (last.isEventType) return session.group ? last : (shown.findLast(isIncoming) ?? last)
  return (
    shown.findLast((message) => isIncoming(message) && message.status !== MessageStatus.SEEN) ??
    // Without an unseen message, only events can be unread, such as a new name or a new member. Or the server hasn't
    // heard what the user has read.
    shown.findLast((message) => message.isEventType || isIncoming(message))
  )
}
