// What may be done with a message, and how it stands among its neighbours in a list.
import type { ChatFeatures } from '#ui/chat/records/chatFeatures.ts'
import { MessageStatus, type Message } from '#ui/chat/records/message.ts'
import { isSameDate } from '#ui/foundation/time/dateLabels.ts'

/** The server has it. */
export const isSettled = ({ status }: Message): boolean =>
  status !== MessageStatus.SENDING && status !== MessageStatus.FAILED

/** It stands for a thread without replies. */
export const isPlaceholder = ({ from, thread_id }: Message): boolean => !from && Boolean(thread_id)

/** The record of a file comes from its sender, and may be anything. */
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
  /** On the user's side; a thread link stands on that of its root. */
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
  // A thread link has the time of its reply, which may be days later.
  const dated = isLink(before) ? messages[index - 2] : before
  const showDate = !dated || !isSameDate(dated.date, message.date)
  const startsRun = showDate || isLink(before) || dated.isEventType || dated.from !== message.from
  return { isThreadLink: false, isOwn: message.from === userId, startsRun, showDate }
}

/** Where an event doesn't say who has caused it, only the group's admin can have. */
function authorOf({ isEventType, from, body, groupAdmin }: Message): string | undefined {
  if (!isEventType || from) return from
  const { event, admin, user_id: pinner, participant } = body
  return admin ?? pinner ?? (event === 'participant_left' ? participant : groupAdmin?.user_id)
}

/** Of the oldest among the last so many messages from others; -1 without one. Events count whoever has caused them. */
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
