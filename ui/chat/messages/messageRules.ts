// What may be done with a message, and how it stands among its neighbours in a list.
import type { ChatFeatures } from '#ui/chat/records/chatFeatures.ts'
import { MessageStatus, type Message } from '#ui/chat/records/message.ts'
import { isSameDate } from '#ui/foundation/time/dateLabels.ts'

/** Whether the server has the message. */
export const isSettled = ({ status }: Message): boolean =>
  status !== MessageStatus.SENDING && status !== MessageStatus.FAILED

/** Whether the message only stands for a thread without replies. */
export const isPlaceholder = ({ from, thread_id }: Message): boolean => !from && Boolean(thread_id)

/** Whether a file's record can't be shown: it comes from the sender, and may be anything. */
export function isInvalidFile({ isFileType, isVoiceType, file, from }: Message, userId: string): boolean {
  if (!isFileType && !isVoiceType) return false
  const isReadable = file && typeof file.type === 'string' && Number.isFinite(file.size)
  return !isReadable || (!file.id && from !== userId)
}

export function isForwardEnabled(message: Message, features: ChatFeatures): boolean {
  if (message.isFileType) return features.fileMessageEnabled
  if (message.isVoiceType) return features.voiceMessageEnabled
  return !message.isEventType && features.textMessageEnabled
}

export const isResendAllowed = (message: Message, features: ChatFeatures): boolean =>
  message.isMentionType ? features.mentionMessageEnabled : isForwardEnabled(message, features)

export function isOptionsContextMenuEnabled(
  message: Message,
  features: ChatFeatures,
  { isInactive, isGroup }: { isInactive: boolean; isGroup: boolean },
): boolean {
  if (features.deleteMessageEnabled && !isInactive) return true
  const changesChat = (features.replyEnabled || features.pinMessageEnabled) && !isInactive
  return (
    isSettled(message) &&
    (changesChat || isForwardEnabled(message, features) || (features.messageInfoEnabled && isGroup))
  )
}

export interface RowMarks {
  /** The newest reply of a thread, under its root in the chat. */
  isThreadLink: boolean
  /** The row is on the user's side. A thread link is on the side of its root. */
  isOwn: boolean
  startsRun: boolean
  showDate: boolean
}

export function rowMarks(
  messages: readonly Message[],
  index: number,
  userId: string,
  inThread: boolean,
): RowMarks {
  const isLink = (entry?: Message) => !inThread && Boolean(entry?.thread_id)
  const [message, before] = [messages[index], messages[index - 1]]
  if (!message || isLink(message))
    return { isThreadLink: true, isOwn: before?.from === userId, startsRun: false, showDate: false }
  // Dates are compared with the message before a thread link, since the link's reply may be days later.
  const dated = isLink(before) ? messages[index - 2] : before
  const showDate = !dated || !isSameDate(dated.date, message.date)
  const startsRun = showDate || isLink(before) || dated.isEventType || dated.from !== message.from
  return { isThreadLink: false, isOwn: message.from === userId, startsRun, showDate }
}

/** Who has caused a message or an event. If the event doesn't say, only the group's admin can have. */
function authorOf({ isEventType, from, body, groupAdmin }: Message): string | undefined {
  if (!isEventType || from) return from
  const { event, admin, user_id: pinner, participant } = body
  return admin ?? pinner ?? (event === 'participant_left' ? participant : groupAdmin?.user_id)
}

/**
 * The index of the oldest new message, where the last `count` messages from others are new; -1 without one. Events
 * count even if the user has caused them.
 */
export function firstNewMessageIndex(
  messages: readonly Message[],
  count: number,
  userId: string,
  inThread: boolean,
): number {
  let found = -1
  for (let index = messages.length - 1, left = count; index >= 0 && left > 0; index--) {
    const message = messages[index]
    if (!message || (!inThread && message.thread_id)) continue
    const isOwn = authorOf(message) === userId
    if (!isOwn) found = index
    if (!isOwn || message.isEventType) left--
  }
  return found
}
