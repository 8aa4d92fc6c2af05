// The conversations with which the SMS server begins, and made-up ones of any size.
import type { StoredFile } from '#ui/files/fileService.wire.ts'
import { SMSMessageStatus } from '#ui/sms/sms.wire.ts'
import { userIdOf } from '#sandbox/company/company.ts'
import { smsLines } from '#sandbox/company/people.ts'
import type { Pbx } from '#sandbox/pbx.ts'
import { addDemoFile } from '#sandbox/services/chat/demo/sharedFiles.ts'
import { chatDataOf } from '#sandbox/services/chat/state.ts'
import { matchContacts } from './matching.ts'
import { conversationId, noConversations, type Conversation, type SmsData, type Text } from './model.ts'

/** A number that sends back whatever it gets. */
export const ANSWERING_NUMBER = '+12025550100'

const [DIRECT, SALES] = [smsLines.direct.number, smsLines.sales.number]
const [NORA, TOMASZ, THEY] = ['101', '102', '']
const [HOUR, DAY] = [60, 24 * 60]

/** A message: how many minutes ago, the sender's extension, the text. */
type Line = [ago: number, by: string, message: string, more?: Partial<Text>]

function written(local: string, remote: string, lines: Line[], more?: Partial<Conversation>): Conversation {
  const id = conversationId(local, remote)
  const now = Date.now()
  const messages = lines.map(([ago, by, message, rest], at): Text => {
    const timestamp = BigInt(now - ago * 60_000) * 1_000_000n + BigInt(at)
    const side = by ? { sender_user_id: userIdOf(by) } : { from_number: remote, to_number: local }
    const common = { uid: `${id}-${at}`, session_id: id, timestamp, changedAt: timestamp, inbound: !by }
    return { ...common, ...side, status: SMSMessageStatus.DELIVERED, message_type: 'SMS', message, ...rest }
  })
  return { id, local, remote, messages, unread: 0, deleted: false, contact_info: [], changedAt: 1n, ...more }
}

const readings = (count: number, minutesApart: number): Line[] =>
  Array.from({ length: count }, (_, at) => [
    (count - at) * minutesApart + DAY,
    at % 5 === 3 ? NORA : THEY,
    at % 5 === 3 ? `Noted, thank you (${at + 1})` : `Reading ${at + 1}: wind ${3 + ((at * 7) % 19)} m/s`,
  ])

const dataOf = (conversations: Conversation[]): SmsData => ({
  ...noConversations(),
  conversations: new Map(conversations.map((conversation) => [conversation.id, conversation])),
})

export function demoConversations(pbx: Pbx): SmsData {
  const withFiles = (...files: StoredFile[]) => ({ message_type: 'MMS' as const, files })
  const [pier, report] = [addDemoFile(chatDataOf(pbx), 'pier'), addDemoFile(chatDataOf(pbx), 'report')]
  const conversations = [
    written(DIRECT, '+12025550107', [
      [3 * DAY, NORA, 'Are you flying to Gdańsk on Thursday or Friday?'],
      [3 * DAY - 17, THEY, 'Thursday, early. I want a full day on the pier.'],
      [DAY + 20, NORA, 'The harbour office needs your passport number.'],
      [DAY + 20, NORA, 'They close at five.'],
      [DAY + 4, THEY, 'Sent it to them a minute ago.'],
      [DAY + 2, NORA, 'Thank you'],
      [9, THEY, 'No data out here, but the mast is up.', withFiles(pier)],
      [8, THEY, 'Gate 2, I will meet you there'],
    ]),
    written(
      SALES,
      '+46701740612',
      [
        [2 * HOUR, TOMASZ, 'Could you arrange a gate pass for our engineer?'],
        [35, THEY, 'Your gate pass is ready'],
      ],
      { unread: 1 },
    ),
    written(DIRECT, '+447700900418', [[110, THEY, 'Can we move it to 3 pm?']], { unread: 1 }),
    written(SALES, '+12025550143', [
      [DAY + 3 * HOUR, THEY, 'What would eight more stations come to?'],
      [DAY + HOUR, NORA, 'The quote is on its way'],
    ]),
    written(DIRECT, '+12025550160', readings(250, 3 * HOUR)),
    written(DIRECT, smsLines.support.number, [
      [3 * DAY, THEY, 'Signed and sealed.', withFiles(pier, report)],
    ]),
    written(SALES, '+12025550147', [
      [4 * DAY + 9, NORA, 'The spare cups left our workshop today.'],
      [4 * DAY, THEY, 'Thanks, received'],
    ]),
    written(DIRECT, '+46701740620', [[5 * DAY, THEY, 'Jonas here. Is the ice-free sensor in stock?']]),
    written(DIRECT, '+442079460321', [
      [8 * DAY, NORA, 'See you on the 17th', { status: SMSMessageStatus.FAILED }],
    ]),
    written(DIRECT, ANSWERING_NUMBER, [[9 * DAY, THEY, 'Write to this number, and it writes back.']]),
    written('+46313900612', '+13125550178', [[20 * DAY, THEY, 'Delivered to reception']], {
      formerOwner: NORA,
    }),
  ]
  for (const one of conversations) one.contact_info = matchContacts(pbx, DIRECT, one.remote)
  return dataOf(conversations)
}

export interface SmsHistorySize {
  conversations: number
  /** How many messages the first conversation has, which is with +12022000000; the others have one each. */
  messages: number
}

export const madeConversations = ({ conversations, messages }: SmsHistorySize): SmsData =>
  dataOf(
    Array.from({ length: conversations }, (_, at) =>
      written(DIRECT, `+${12_022_000_000 + at}`, at === 0 ? readings(messages, 7) : readings(1, 10 + at)),
    ),
  )
