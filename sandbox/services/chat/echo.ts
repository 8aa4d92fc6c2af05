// Echo reads, types and answers: in a chat of two always, in a group when it is mentioned. Asked to, it calls.
import { randomUUID } from 'node:crypto'
import { userIdOf } from '../../company/company.ts'
import { echo } from '../../company/people.ts'
import { Refusal } from '../service.ts'
import { send } from './messages.ts'
import type { Post } from './model.ts'
import { markDelivered, markSeen } from './receipts.ts'
import { enter, type Visit } from './server.ts'
import { type } from './sessions.ts'

const ECHO = userIdOf(echo.extension)

const READS_AFTER_MS = 400
const ANSWERS_AFTER_MS = 1500
const CALLS_AFTER_MS = 3000

const ASKS_FOR_A_CALL = /\bcall me\b/i

export function answerAsEcho({ server, chat, userId }: Visit, post: Post, threadId?: string): void {
  if (!chat.members.has(ECHO) || (chat.group && !post.mentions?.includes(ECHO))) return
  const later = (ms: number, act: (visit: Visit) => unknown) =>
    setTimeout(() => {
      try {
        act(enter({ server, userId: ECHO }, chat.id))
      } catch (error) {
        // The chat or the thread may be gone by now.
        if (!(error instanceof Refusal)) throw error
      }
    }, ms).unref()

  const { type: kind, content } = post
  later(0, (visit) => markDelivered(visit, [post.id]))
  later(READS_AFTER_MS, (visit) => {
    markSeen(visit, post.id, threadId)
    type(visit)
  })
  const calls = kind !== 'file' && ASKS_FOR_A_CALL.test(content)
  const answer = calls ? { type: 'text', content: 'I am calling you.' } : { type: kind, content }
  later(ANSWERS_AFTER_MS, (visit) => send(visit, { id: randomUUID(), ...answer }, threadId))
  if (calls) later(CALLS_AFTER_MS, () => server.callAsEcho(userId))
}
