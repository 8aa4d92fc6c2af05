// The conversations with which the demo begins.
import { OmniAssignType, OmniChatRoomEvent } from '#ui/contactCentre/omni.wire.ts'
import { OmniChannel } from '#ui/session/omniChannel.wire.ts'
import { mailboxes } from '#sandbox/company/contactCentre.ts'
import { newConversation, newEvent, newMessage } from '#sandbox/centre/conversation.ts'
import type { Conversation, ServedChannel, Written } from '#sandbox/centre/conversation.ts'
import { demoFile } from '#sandbox/centre/files.ts'
import { asCustomer, writers, type Writer } from './customers.ts'

/**
 * Builds the open conversations that the contact centre starts with, from short scripts whose
 * times are given as minutes before now. `demoConversations` lists the scripts, and `sketch` turns
 * each into a full conversation: first the events of its start, then its messages. As ages are
 * counted back from the moment of the call, the conversations look equally recent whenever the
 * demo begins.
 */
const MINUTE = 60e9
/**
 * In minutes, while `MINUTE` is in nanoseconds: 31 * HOUR is 1860, which `sketch` then multiplies
 * by `MINUTE`.
 */
const HOUR = 60
/**
 * The empty id stands for the customer, since `newMessage` takes an empty agent id to mean that
 * the customer writes.
 */
const [THEY, AGNIESZKA, OLUWASEUN] = ['', 'Agent/2001', 'Agent/2003']

/** A message: how many minutes ago, the agent who wrote it or nobody for the customer, the text. */
type Line = [ago: number, by: string, message: string, more?: Partial<Written>]

/**
 * The lines must run from oldest to newest, because the first one dates the conversation and
 * nothing sorts them afterwards. Without an assignee the conversation waits in its queue.
 */
export interface Sketch {
  channel: ServedChannel
  who: Writer
  assignee?: string
  subject?: string
  lines: Line[]
}

export function sketch({ channel, who, assignee = '', subject = '', lines }: Sketch): Conversation {
  const now = Date.now() * 1e6
  // The conversation begins one minute before its first line, which leaves room for the opening
  // events. If that line is 40 minutes old, it begins 41 minutes ago; without lines, one minute
  // ago.
  const created = now - ((lines[0]?.[0] ?? 0) + 1) * MINUTE
  const conversation = newConversation({ channel, customer: asCustomer(who, channel) }, created)
  // This has to come before the messages are made, as `newMessage` copies the subject into a
  // mail's metadata.
  Object.assign(conversation, { assignee, subject })
  const { messages, queueId: queue_id, seen } = conversation
  const tell = (...events: Parameters<typeof newEvent>[0][]) => {
    // The growing number of messages sets the events one millisecond apart: the first at
    // `created`, the next 1 ms later, all well before the first line.
    for (const event of events) messages.push(newEvent(event, created + messages.length * 1e6))
  }
  const { CONVERSATION_STARTED, JOINED_QUEUE, ASSIGNED } = OmniChatRoomEvent
  tell({ name: CONVERSATION_STARTED }, { name: JOINED_QUEUE, queue_id })
  if (assignee) tell({ name: ASSIGNED, type: OmniAssignType.MANUAL, agent_id: assignee })
  for (const [ago, by, message, more] of lines) {
    const time = now - ago * MINUTE
    // Metadata in `more` replaces just the mail fields that it names; the others keep the usual
    // addresses.
    messages.push(newMessage(conversation, by, { message, ...more }, time))
    // Writing counts as having seen all before it, and a later answer overwrites the earlier time.
    // In the first script the answer 38 minutes ago leaves the messages of 35 and 34 minutes ago
    // unseen.
    if (by) seen.set(by, time)
  }
  return conversation
}

const { LIVECHAT, SMS, WHATSAPP, FACEBOOK, EMAIL } = OmniChannel

export function demoConversations(): Map<string, Conversation> {
  const logo = { ...demoFile('mast'), name: 'image001.jpg' }
  const sketches: Sketch[] = [
    {
      channel: WHATSAPP,
      who: writers.aaliyah,
      assignee: AGNIESZKA,
      subject: 'Cups for station 4',
      lines: [
        [40, THEY, 'Hello, two of the wind cups at station 4 are cracked.'],
        [38, AGNIESZKA, 'I am sorry to hear that. Could you send me a picture?'],
        [35, THEY, '', { metadata: { files: [demoFile('pier')] } }],
        [34, THEY, 'The W-300, from last spring.'],
      ],
    },
    {
      channel: WHATSAPP,
      who: writers.camille,
      assignee: AGNIESZKA,
      subject: 'Frost alarm',
      lines: [
        [31 * HOUR, THEY, 'The frost alarm went off at 4 °C.'],
        [30.5 * HOUR, AGNIESZKA, 'Is the sensor in the shade?'],
        [30 * HOUR, THEY, 'I will look tomorrow.'],
      ],
    },
    {
      channel: LIVECHAT,
      who: writers.oliver,
      assignee: OLUWASEUN,
      lines: [
        [12, THEY, 'Is somebody there?'],
        [11, OLUWASEUN, 'Good morning! How can I help?'],
        [9, THEY, 'Our display shows "E7 <no signal>".'],
      ],
    },
    { channel: SMS, who: writers.taro, lines: [[25, THEY, 'When does the engineer arrive?']] },
    { channel: FACEBOOK, who: writers.marcus, lines: [[18, THEY, 'Do you ship to Alaska?']] },
    { channel: WHATSAPP, who: writers.layla, lines: [[6, THEY, 'مرحبا، هل لديكم خدمة معايرة في العقبة؟']] },
    {
      channel: EMAIL,
      who: writers.helga,
      assignee: AGNIESZKA,
      subject: 'Re: Re: Readings of the outer piers',
      lines: [
        [26 * HOUR, THEY, 'Could you look at the readings of the outer piers?'],
        [25 * HOUR, AGNIESZKA, 'They look right. Shall I send the invoice to the port authority?'],
        [2 * HOUR, THEY, 'Thank you, that settles it.', { demoMail: 'quotes' }],
      ],
    },
    {
      channel: EMAIL,
      who: writers.dana,
      assignee: AGNIESZKA,
      subject: 'Quote for the west route',
      lines: [
        [
          70,
          THEY,
          'Hello both, please quote eight more stations for the west route, as last time.',
          {
            demoMail: 'signature',
            metadata: {
              to: mailboxes,
              cc: ['ann', 'bob', 'carla', 'dev', 'eli'].map((name) => `${name}@prairie.example`),
              files: [logo, demoFile('report')],
            },
          },
        ],
      ],
    },
    {
      channel: EMAIL,
      who: writers.anders,
      subject: 'New address',
      lines: [
        [
          50,
          THEY,
          'Hello,\n\nplease write to Ann <ann@fjordferries.example> from now on.\n\n  Anders',
          { metadata: { html: '' } },
        ],
      ],
    },
    {
      channel: EMAIL,
      who: writers.jonas,
      subject: 'The autumn letter',
      lines: [
        [4 * HOUR, THEY, 'Three new masts, and what they have seen so far.', { demoMail: 'newsletter' }],
      ],
    },
    {
      channel: EMAIL,
      who: writers.trickster,
      subject: 'Your session has expired',
      lines: [[3 * HOUR, THEY, 'Your session has expired', { demoMail: 'hostile' }]],
    },
    {
      channel: EMAIL,
      who: writers.layla,
      subject: 'مقياس الرياح في المحطة 4',
      lines: [[95, THEY, 'توقف مقياس الرياح في المحطة رقم 4 عن العمل.', { demoMail: 'arabic' }]],
    },
  ]
  // The ids are random and so differ between runs, but the map keeps the order of the scripts.
  return new Map(sketches.map(sketch).map((conversation) => [conversation.id, conversation]))
}
