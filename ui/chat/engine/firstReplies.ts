// The first texts of a thread that the server has yet to make. Like all that the user writes they outlast the link and
// the page, and then ask for their thread again.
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

/** Whoever asks for the thread sends the text as soon as it is there. */
export function keepFirstReply(message: Message, threadName: string): void {
  if (message.isFileUploaded) keepAsked({ ...requestFor(message), threadName })
}

/** Also those that were given up: the user can still send them again. */
export const keptFirstReplies = (rootId: string): Message[] => firstReplies(rootId).map(messageOf)

/** The thread was deleted before the server had them: their writer can begin it anew with them. */
export function keepRepliesOfDeleted(rootId: string): void {
  for (const entry of unansweredIn(rootId)) {
    if (entry.threadName !== undefined) continue
    keepAsked({ ...entry, threadName: '' })
    markRefused('message', entry.id)
  }
}

/** The user deletes the thread. */
export const forgetReplies = (rootId: string): void =>
  markAnswered('message', ...unansweredIn(rootId).map(({ id }) => id))

/** Those whose threads this page has asked for anew. */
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
        // No view has sent it, as if it came from another device.
        emitter.emit(ThreadEventsInternal.CARBON_COPY, message)
      }
    }),
)
