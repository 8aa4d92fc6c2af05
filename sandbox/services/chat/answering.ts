// How the sandbox answers in a chat for somebody who has no client: they get the message, read it, type and write.
import { Refusal } from '#sandbox/server/refusal.ts'
import type { Post } from './model.ts'
import { markDelivered, markSeen } from './receipts.ts'
import { enter, type Visit } from './server.ts'
import { type } from './sessions.ts'
import { activeMembersOf } from './views.ts'

interface Manner {
  readsAfterMs: number
  answersAfterMs: number
}

/** Who is to answer a message: in a chat of two the other one, in a group those whom it mentions. */
export const askedBy = ({ chat, userId }: Visit, { mentions = [] }: Post): string[] =>
  activeMembersOf(chat).filter((other) => other !== userId && (!chat.group || mentions.includes(other)))

export function answerAs(
  userId: string,
  { server, chat }: Visit,
  { id }: Post,
  threadId: string | undefined,
  { readsAfterMs, answersAfterMs }: Manner,
  answer: (visit: Visit) => unknown,
): void {
  const later = (ms: number, act: (visit: Visit) => unknown) =>
    setTimeout(() => {
      try {
        act(enter({ server, userId }, chat.id))
      } catch (error) {
        // The chat or the thread may have gone before the answer was written.
        if (!(error instanceof Refusal)) throw error
      }
    }, ms).unref()
  later(0, (visit) => markDelivered(visit, [id]))
  later(readsAfterMs, (visit) => {
    markSeen(visit, id, threadId)
    type(visit)
  })
  later(answersAfterMs, answer)
}
