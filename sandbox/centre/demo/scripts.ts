// What the demo's customers come for, and what they say when they are answered.
import type { OmniFileRecord } from '#ui/contactCentre/omni.wire.ts'
import { OmniChannel } from '#ui/session/omniChannel.wire.ts'
import type { Conversation, ServedChannel, Written } from '#sandbox/centre/conversation.ts'
import { isCustomers } from '#sandbox/centre/conversation.ts'
import { demoFile } from '#sandbox/centre/files.ts'
import type { DemoMail } from './mails.ts'

export interface Script {
  channel: ServedChannel
  /** What the customer says. Each line but the first answers an agent. */
  lines: readonly [string, ...string[]]
  subject?: string
  mail?: DemoMail
  /** A file that comes with the first line. */
  file?: () => OmniFileRecord
}

const { LIVECHAT, SMS, WHATSAPP, FACEBOOK, EMAIL } = OmniChannel

export const scripts: readonly Script[] = [
  {
    channel: LIVECHAT,
    lines: ['Hello, do your stations work at –40 °C?', 'Even the display?', 'Great, thank you!'],
  },
  {
    channel: WHATSAPP,
    lines: ['This is how the mast looks after the storm.', 'Can you send somebody?', 'Thursday is fine.'],
    file: () => demoFile('mast'),
  },
  {
    channel: EMAIL,
    subject: 'Spare parts',
    lines: ['We need ten sets of cups and two vanes before May. What would they cost?', 'Please order them.'],
  },
  { channel: SMS, lines: ['Is the gate open on Saturday?', 'Thanks'] },
  {
    channel: LIVECHAT,
    lines: ['The app can’t find my station.', 'W-300, number 77140.', 'There it is. You are quick!'],
  },
  { channel: FACEBOOK, lines: ['Love the new masts! Do you give tours?', 'We would be twelve.', 'See you!'] },
  { channel: WHATSAPP, lines: ['السلام عليكم، متى تصل الطلبية؟', 'شكرا جزيلا'] },
  {
    channel: EMAIL,
    subject: 'The autumn letter',
    lines: ['Three new masts, and what they have seen so far.', 'I will take you off the list.'],
    mail: 'newsletter',
  },
  { channel: LIVECHAT, lines: ['Where do I find my invoices?', 'Found them, thanks.'] },
]

const FAREWELL = 'Thank you, that helps.'

/** The script that a conversation follows. Only conversations that began while the demo ran have one. */
export function scriptOf({ channel, messages }: Conversation): Script | undefined {
  const first = messages.find(isCustomers)?.message
  return scripts.find((script) => script.channel === channel && script.lines[0] === first)
}

/** What the customer says next; nothing when they have all they want. */
export function nextLine(conversation: Conversation): string | undefined {
  const said = conversation.messages.filter(isCustomers)
  const script = scriptOf(conversation)
  if (script) return script.lines[said.length]
  return said.at(-1)?.message === FAREWELL ? undefined : FAREWELL
}

export const openingOf = ({ lines, subject, mail, file }: Script): Written => ({
  message: lines[0],
  ...(mail && { demoMail: mail }),
  ...((subject || file) && { metadata: { ...(subject && { subject }), ...(file && { files: [file()] }) } }),
})
