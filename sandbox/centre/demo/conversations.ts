// The conversations with which the demo begins.
import { OmniAssignType, OmniChatRoomEvent } from '#ui/contactCentre/omni.wire.ts'
import { OmniChannel } from '#ui/session/omniChannel.wire.ts'
import { newConversation, newEvent, newMessage } from '../conversation.ts'
import type { Conversation, Written, ServedChannel } from '../conversation.ts'
import { asCustomer, writers } from './customers.ts'

const MINUTE = 60e9
const [THEY, AGNIESZKA, OLUWASEUN] = ['', 'Agent/2001', 'Agent/2003']

/** Minutes ago, the agent who wrote it or nobody for the customer, the text. */
type Line = [ago: number, by: string, message: string, more?: Partial<Written>]

interface Sketch {
  channel: ServedChannel
  who: keyof typeof writers
  assignee?: string
  subject?: string
  lines: Line[]
}

function build({ channel, who, assignee = '', subject = '', lines }: Sketch): Conversation {
  const now = Date.now() * 1e6
  const at = (minutesAgo: number) => now - minutesAgo * MINUTE
  const created = at((lines[0]?.[0] ?? 0) + 1)
  const customer = asCustomer(writers[who], channel)
  const conversation = newConversation({ channel, customer }, created)
  const { messages, queueId: queue_id, seen } = conversation
  messages.push(newEvent({ name: OmniChatRoomEvent.CONVERSATION_STARTED }, created))
  messages.push(newEvent({ name: OmniChatRoomEvent.JOINED_QUEUE, queue_id }, created + 1e6))
  if (assignee)
    messages.push(
      newEvent(
        { name: OmniChatRoomEvent.ASSIGNED, type: OmniAssignType.MANUAL, agent_id: assignee },
        created + 2e6,
      ),
    )
  Object.assign(conversation, { assignee, subject })
  for (const [ago, by, message, more] of lines) {
    const written = newMessage(conversation, by, { message, ...more }, at(ago))
    messages.push(written)
    if (by) seen.set(by, written.time)
  }
  return conversation
}

const { LIVECHAT, SMS, WHATSAPP, FACEBOOK } = OmniChannel

export function demoConversations(): Map<string, Conversation> {
  const conversations = [
    build({
      channel: WHATSAPP,
      who: 'aaliyah',
      assignee: AGNIESZKA,
      subject: 'Cups for station 4',
      lines: [
        [40, THEY, 'Hello, two of the wind cups at station 4 are cracked.'],
        [38, AGNIESZKA, 'I am sorry to hear that. Which model is it?'],
        [35, THEY, 'The W-300, from last spring.'],
      ],
    }),
    build({
      channel: LIVECHAT,
      who: 'oliver',
      assignee: OLUWASEUN,
      lines: [
        [12, THEY, 'Is somebody there?'],
        [11, OLUWASEUN, 'Good morning! How can I help?'],
        [9, THEY, 'Our display shows "E7 <no signal>".'],
      ],
    }),
    build({ channel: SMS, who: 'taro', lines: [[25, THEY, 'When does the engineer arrive?']] }),
    build({ channel: FACEBOOK, who: 'marcus', lines: [[18, THEY, 'Do you ship to Alaska?']] }),
  ]
  return new Map(conversations.map((conversation) => [conversation.id, conversation]))
}
