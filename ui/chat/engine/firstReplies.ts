// The first replies of a thread that the server has yet to make. Like all that the user writes, they outlast the link
// and the page; their thread is then asked for again.
import { ThreadActions } from '#ui/chat/chat.wire.ts'
import { emitter, ThreadEventsInternal } from '#ui/chat/engine/emitter.ts'
import { messageOf, messageSend, requestFor } from '#ui/chat/engine/outgoing.ts'
import { request } from '#ui/chat/engine/senders.ts'
import { inTurn } from '#ui/chat/engine/turns.ts'
import {
  keepAsked,
  markAnswered,
  markRefused,
  unanswered,
  type Unanswered,
} from '#ui/chat/engine/unanswered.ts'
import { nowTimestamp, type Message } from '#ui/chat/records/message.ts'
import { perLink } from '#ui/session/link/perLink.ts'

const unansweredIn = (rootId: string): Unanswered<'message'>[] =>
  unanswered('message').filter(({ fields }) => fields.thread_id === rootId)

const firstReplies = (rootId: string): Unanswered<'message'>[] =>
  unansweredIn(rootId).filter(({ threadName }) => threadName !== undefined)

/**
 * Keeps a reply in case the link or the page ends before its thread is there. The caller asks for the thread, and then
 * sends the reply.
 */
export function keepFirstReply(message: Message, threadName: string): void {
  if (message.isFileUploaded) keepAsked({ ...requestFor(message), threadName })
}

/**
 * The replies that wait for the thread of that root, also those that were given up: the user can still send them again.
 */
export const keptFirstReplies = (rootId: string): Message[] => firstReplies(rootId).map(messageOf)

/**
 * Keeps the replies that the server hadn't taken when their thread was deleted: the user can begin it anew with them.
 */
export function keepRepliesOfDeleted(rootId: string): void {
  for (const entry of unansweredIn(rootId)) {
    if (entry.threadName !== undefined) continue
    keepAsked({ ...entry, threadName: '' })
    markRefused('message', entry.id)
  }
}

/** Forgets the unanswered replies of a thread that the user deletes. */
export const forgetReplies = (rootId: string): void =>
  markAnswered('message', ...unansweredIn(rootId).map(({ id }) => id))

/** The ids of the replies whose threads this page has asked for once more. */
const repeated = perLink(() => new Set<string>())

export function repeatFirstReply({ id, fields, threadName: name = '' }: Unanswered<'message'>): void {
  const { session_id, thread_id = '' } = fields
  repeated().add(id)
  request(ThreadActions.CREATE, { session_id, thread_id, name })
}

emitter.on(
  ThreadEventsInternal.CREATED,
  ({ id: rootId }) =>
    void inTurn('the first texts of a thread', () => {
      for (const [at, entry] of firstReplies(rootId).entries()) {
        if (!repeated().delete(entry.id)) continue
        const message = Object.assign(messageOf(entry), { timestamp: nowTimestamp() + BigInt(at) })
        void messageSend(message)
        // No view knows of this message yet, so it is told like one from another of the user's devices.
        emitter.emit(ThreadEventsInternal.CARBON_COPY, message)
      }
    }),
)
