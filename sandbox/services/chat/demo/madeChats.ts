// A history of any size, for measurements: groups of Nora and Tomasz, all read, the newest a moment ago.
import { userIdOf } from '#sandbox/company/company.ts'
import { newChat, newMember, noChats, type ChatData } from '#sandbox/services/chat/model.ts'
import { smallTalk } from './smallTalk.ts'

export interface HistorySize {
  chats: number
  /** How many messages each group has. A first synchronisation brings the newest hundred. */
  messages: number
}

const SECOND = 1_000_000_000n

export function madeChats({ chats, messages }: HistorySize): ChatData {
  const data = noChats()
  const [nora, tomasz] = [userIdOf('101'), userIdOf('102')]
  data.clock = BigInt(Date.now()) * 1_000_000n - BigInt(chats * messages + 1) * SECOND
  for (let number = 1; number <= chats; number++) {
    const chat = newChat(`group-${number}`, 0n)
    chat.group = { name: `Group ${number}`, admin: nora, isShared: false, icon: '', membersChanged: 0n }
    for (let at = 1; at <= messages; at++) {
      const time = (data.clock += SECOND)
      chat.posts.push({
        id: `${chat.id}-${at}`,
        time,
        from: at % 3 ? tomasz : nora,
        type: 'text',
        content: smallTalk(number + at),
      })
    }
    chat.modified = data.clock
    for (const userId of [nora, tomasz]) {
      chat.members.set(userId, newMember())
      for (const marks of [chat.seen, chat.delivered]) marks.set(userId, { upTo: data.clock, at: data.clock })
    }
    data.chats.set(chat.id, chat)
  }
  return data
}
