// Echo, with whom a single user can try everything: it answers with the same, calls who wants to be called, and asks back
// for attention.
import { randomUUID } from 'node:crypto'
import { AccountEvents, type NudgeEvent } from '#ui/session/account.wire.ts'
import type { Pbx } from '#sandbox/pbx.ts'
import { echoing } from '#sandbox/telephony/media/voices.ts'
import { callAs } from '#sandbox/telephony/offHook.ts'
import { answerAs, askedBy } from './answering.ts'
import { send } from './messages.ts'
import type { Post } from './model.ts'

const MANNER = { readsAfterMs: 400, answersAfterMs: 1500 }
const CALLS_AFTER_MS = 3000

/** Whether the message asks for a call. */
export const wantsCall = ({ type, content }: Post): boolean => type !== 'file' && /\bcall me\b/i.test(content)

export function playEcho({ approaches, clients, company, exchange }: Pbx): void {
  const { echo } = company
  const later = (ms: number, act: () => void) => setTimeout(act, ms).unref()

  approaches.on('written', (visit, post, threadId) => {
    if (!askedBy(visit, post).includes(echo.userId)) return
    const { type, content } = post
    const person = wantsCall(post) && company.people.find(({ userId }) => userId === visit.userId)
    const answer = person ? { type: 'text', content: 'I am calling you.' } : { type, content }
    answerAs(echo.userId, visit, post, threadId, MANNER, (own) =>
      send(own, { id: randomUUID(), ...answer }, threadId),
    )
    if (person) later(CALLS_AFTER_MS, () => callAs(exchange, echo, person, echoing()))
  })
  approaches.on('nudged', (from, to) => {
    if (to !== echo) return
    const event: NudgeEvent = { type: 'event', event: AccountEvents.ATTENTION_ASKED, from: echo.extension }
    later(MANNER.answersAfterMs, () => clients.tell(event, from))
  })
}
