// The contact centre's last year: 600 conversations that are the same in every run, but for their dates.
import { OmniAssignType, OmniChatRoomEvent, OmniTicketStatus } from '#ui/contactCentre/omni.wire.ts'
import { OmniChannel } from '#ui/session/omniChannel.wire.ts'
import { centreQueues } from '#sandbox/company/contactCentre.ts'
import { inOfficeHours } from '#sandbox/company/usualCalls.ts'
import { midnight } from '#sandbox/centre/figures.ts'
import {
  newConversation,
  newEvent,
  newMessage,
  type Conversation,
  type Written,
} from '#sandbox/centre/conversation.ts'
import { addressOf, asCustomer, writers, type Writer } from './customers.ts'

const COUNT = 600
/** Every so many conversations one is Helga's, until she has as many as `HELGAS`. */
const HELGAS_TURN = 17
const HELGAS = 35

/** Which of Helga's conversations came through a queue that is no more. */
const CLOSED_QUEUES_TURN = 5

const MILLISECOND = 1e6
const SECOND = 1e9

/** What is talked about: the subject, then what the customer and the agent say in turn. */
const topics: readonly (readonly [subject: string, ...texts: string[]])[] = [
  ['Cracked cups', 'Two wind cups are cracked.', 'I am sorry. New ones leave today.', 'Thank you!'],
  ['Calibration', 'When is station 7 due?', 'In March. Shall I book it?', 'Yes, please.', 'Done.'],
  ['Invoice 2204', 'The invoice names the wrong company.', 'A corrected one is on its way.'],
  ['Order 7714', 'Where is our order?', 'It left our workshop yesterday.', 'Great, thanks.'],
  ['', 'Do you ship to Iceland?', 'We do, within five days.'],
  ['Display shows E7', 'The display says E7.', 'Please press "Reset" for 5 s.', 'It works again.'],
  ['Gate pass', 'Our engineer needs a gate pass.', 'When will he be there?', 'At 9.', 'It is ready.'],
  ['', 'Hello?', 'Good morning! How can I help?', 'Wrong number, sorry.'],
]
const notes = ['', '', 'Call back in spring.', 'Prefers mails. Has two sites.']
/** The recordings of Helga's last calls, in turn. Her earlier calls have none, and those of others can all be heard. */
const recordings = ['speech', 'empty', 'damaged'] as const

const { EMAIL, LIVECHAT, VOICE, WHATSAPP, SMS, FACEBOOK } = OmniChannel
const channels = [EMAIL, LIVECHAT, VOICE, WHATSAPP, SMS, FACEBOOK] as const

/** An id that looks like any other conversation's, and is the same in every run. */
const idOf = (at: number): string => (Math.imul(at + 1, 0x9e3779b1) >>> 0).toString(16).padStart(8, '0')

/** Gives numbers from 0 up to 1 that look random, and are the same in every run. */
function makeRandom(): () => number {
  let state = 2204
  return () => {
    state = (state * 48_271) % 0x7fffffff
    return state / 0x7fffffff
  }
}

/** The past conversations, in the order in which they ended. */
export function pastConversations(): Conversation[] {
  const random = makeRandom()
  const others = Object.values<Writer>(writers).filter(
    ({ number, name }) => number && name !== writers.helga.name,
  )
  const pick = <Item>(items: readonly Item[]): Item => items[Math.floor(random() * items.length)] as Item

  const conversations = Array.from({ length: COUNT }, (_, at) => {
    const turn = at / HELGAS_TURN
    const isHelgas = Number.isInteger(turn) && turn < HELGAS
    const began = inOfficeHours(900 + 240 * at + 0.06 * at ** 3) * SECOND
    // Today's phone calls are made in `morning.ts`.
    const isToday = began >= midnight() * MILLISECOND
    const usual = pick(isToday ? channels.filter((one) => one !== VOICE) : channels)
    const channel = (isHelgas && channels[turn % channels.length]) || usual
    const writer = isHelgas ? writers.helga : pick(others.filter((one) => addressOf(one, channel)))
    const queue = pick(centreQueues.filter((candidate) => candidate.channels.includes(channel)))
    const beginning = { channel, customer: asCustomer(writer, channel), queueId: queue.id }
    const conversation = Object.assign(newConversation(beginning, began), { id: idOf(at) })

    // One in eight customers, Helga aside, gives up before somebody has answered.
    const agentId = isHelgas || random() > 1 / 8 ? pick(queue.members) : ''
    const [subject, ...texts] = pick(topics)
    Object.assign(conversation, { subject, description: agentId && pick(notes) })
    const recording = isHelgas ? recordings[Math.floor(turn / channels.length)] : 'speech'
    if (channel === VOICE && agentId && recording) conversation.recording = recording
    // This queue has been given up since.
    if (turn === CLOSED_QUEUES_TURN) conversation.queueId = 'fairs'
    const said = channel === VOICE ? [] : texts.slice(0, agentId ? texts.length : 1)
    hold(conversation, agentId, said, () => (5 + Math.floor(random() * 120)) * SECOND)
    if (agentId && channel === LIVECHAT) conversation.rating = Math.ceil(random() * 5)
    return conversation
  })
  return conversations.sort((a, b) => a.closed - b.closed)
}

/** Lets customer and agent say the texts in turn, from the conversation's beginning to its end. */
function hold(conversation: Conversation, agentId: string, texts: string[], pause: () => number): void {
  const { id, messages, queueId: queue_id } = conversation
  let time = conversation.created
  const say = (by: string, written: Written) =>
    messages.push(newMessage(conversation, by, { id: `${id}-${messages.length}`, ...written }, time))
  messages.push(newEvent({ name: OmniChatRoomEvent.JOINED_QUEUE, queue_id }, time))
  for (const [at, message] of texts.entries()) {
    say(at % 2 ? agentId : '', { message })
    time += pause()
    if (at === 0 && agentId)
      messages.push(
        newEvent({ name: OmniChatRoomEvent.ASSIGNED, type: OmniAssignType.MANUAL, agent_id: agentId }, time),
      )
  }
  time += pause()
  messages.push(newEvent({ name: OmniChatRoomEvent.CONVERSATION_FINISHED }, time))
  const ended = { assignee: agentId, closer: agentId, status: OmniTicketStatus.CLOSED, closed: time }
  Object.assign(conversation, ended)
}
