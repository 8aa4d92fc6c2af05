// The form of a case, and what several kinds of cases are made with.
import type { Message } from '#ui/chat/records/message.ts'
import type { IDatabaseService } from '#ui/storage/databaseService.ts'
import { at, message } from '#ui/storage/testing/records.ts'

export interface Case {
  run: (db: IDatabaseService) => Promise<unknown>
  gives: unknown
}

export const ids = async (messages: Promise<Message[]>): Promise<string[]> =>
  (await messages).map(({ id }) => id)
export const sorted = async (messages: Promise<Message[]>): Promise<string[]> => (await ids(messages)).sort()

/** Six messages a second apart, the last two of the same time, beside a reply and a message of another session. */
export const conversation = [
  ...[1, 2, 3, 4, 5, 5.5].map((second) => message(`m${second}`, { timestamp: at(Math.floor(second)) })),
  message('reply', { thread_id: 'm1', timestamp: at(9) }),
  message('elsewhere', { session_id: 'other', timestamp: at(3) }),
]

export const text = (body: string, second = 0, id = body) => message(id, { body, timestamp: at(second) })
