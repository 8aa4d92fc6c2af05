// Whoever is written to: colleagues as whom nobody has signed in, and people outside. Colleagues also come when they are
// asked for attention, and call who wants to be called.
import { randomUUID } from 'node:crypto'
import type { Person } from '#sandbox/company/company.ts'
import type { Pbx } from '#sandbox/pbx.ts'
import { answerAs, askedBy } from '#sandbox/services/chat/answering.ts'
import { wantsCall } from '#sandbox/services/chat/echo.ts'
import { send } from '#sandbox/services/chat/messages.ts'
import { createSession } from '#sandbox/services/chat/sessions.ts'
import { chatServerOf } from '#sandbox/services/chat/state.ts'
import { typesOf } from '#sandbox/services/chat/views.ts'
import type { Service } from '#sandbox/services/service.ts'
import { ANSWERING_NUMBER } from '#sandbox/services/sms/demo.ts'
import { SmsServer } from '#sandbox/services/sms/server.ts'
import { callAs } from '#sandbox/telephony/offHook.ts'

const READING_MS = 1500
const TYPING_MS = 3000
const FINDING_THE_PHONE_MS = 2000

/** What colleagues answer: the first question that fits decides. */
const replies: readonly [question: RegExp, answer: string][] = [
  [/\bthank/i, 'You are welcome!'],
  [/\bhow are you\b/i, 'Very well, thanks. The wind is on our side today.'],
  [/\b(can|could|would|will) you\b/i, 'Sure, I’ll see to it right away.'],
  [/\bwhen\b.*\?/is, 'Tomorrow at ten suits me best.'],
  [/\bwhere\b.*\?/is, 'In the workshop, on the shelf beside the door.'],
  [/\bwho\b.*\?/is, 'Ask Echo. It has an answer to everything.'],
  [/\?/, 'Yes, I think so.'],
  [/^\W*(hi|hello|hey|good \w+|morning)\b/i, 'Hello! What can I do for you?'],
]
const remarks = ['All right!', 'Good to know, thanks.', 'That makes sense.']

const replyTo = (text: string): string =>
  replies.find(([question]) => question.test(text))?.[1] ?? remarks[text.length % remarks.length] ?? ''

export function colleagueLife(pbx: Pbx): Service {
  const { approaches, company, exchange } = pbx
  const texts = new SmsServer(pbx)
  const isPlayed = (person: Person) => person !== company.echo && !exchange.isPresent(person)
  const later = (ms: number, act: () => void) => setTimeout(act, ms).unref()

  approaches.on('written', (visit, post, threadId) => {
    const asked = askedBy(visit, post)
    const writer = company.people.find(({ userId }) => userId === visit.userId)
    for (const person of company.everybody.filter((one) => asked.includes(one.userId) && isPlayed(one))) {
      const calls = writer && wantsCall(post)
      const reply = typesOf(post).type === 'file' ? 'Got it, thanks!' : replyTo(post.content)
      const content = calls ? 'Sure, one moment.' : reply
      const manner = { readsAfterMs: READING_MS, answersAfterMs: READING_MS + TYPING_MS }
      answerAs(person.userId, visit, post, threadId, manner, (own) => {
        const { posts } = own.chat.threads.get(threadId ?? '') ?? own.chat
        // Somebody who writes several messages in a row gets one answer to all of them.
        if (posts.findLast(({ from }) => from === post.from) !== post) return
        send(own, { id: randomUUID(), type: 'text', content }, threadId)
        if (calls) later(FINDING_THE_PHONE_MS, () => callAs(exchange, person, writer))
      })
    }
  })

  approaches.on('nudged', (from, to) => {
    if (!isPlayed(to)) return
    later(TYPING_MS, () => {
      const visit = createSession({ server: chatServerOf(pbx), userId: to.userId }, from.userId)
      send(visit, { id: randomUUID(), type: 'text', content: 'Here I am. What can I do for you?' })
    })
  })

  approaches.on('texted', ({ local, remote }, text) => {
    const message = { message: replyTo(text), message_type: 'SMS' } as const
    const owners = company.everybody.filter((person) => texts.owns(person, remote))
    if (remote === ANSWERING_NUMBER || !owners.every(isPlayed)) return
    const [owner] = owners
    later(READING_MS + TYPING_MS, () => {
      if (owner) texts.send(owner, texts.open(remote, local), { uid: randomUUID(), ...message })
      else texts.receive(local, remote, message)
    })
  })
  return {}
}
