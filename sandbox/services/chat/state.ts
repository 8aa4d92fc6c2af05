// The chat server of one PBX: its kept data, how it is set up, and its way to the PBX's clients.
import { formerColleagues } from '#sandbox/company/company.ts'
import type { Pbx } from '#sandbox/pbx.ts'
import { demoChats } from './demo/demoChats.ts'
import type { ChatData } from './model.ts'
import type { ChatServer } from './server.ts'

export interface ChatSettings {
  isDown: boolean
  /** The speed limit of uploads and downloads; 0 for none. */
  bytesPerSecond: number
  /** What happens after a synchronisation's file was written, and before its time is taken. */
  whileFiling?: () => unknown
}

export const chatSettingsOf = (pbx: Pbx): ChatSettings =>
  pbx.keep('chat settings', () => ({ isDown: false, bytesPerSecond: 0 }))

/** The demo's history is written when somebody first asks for it: most tests never do, and some want another. */
export const chatDataOf = (pbx: Pbx, seed: () => ChatData = demoChats): ChatData => pbx.keep('chats', seed)

export function chatServerOf(pbx: Pbx): ChatServer {
  const data = chatDataOf(pbx)
  return {
    data,
    tick() {
      const now = BigInt(Date.now()) * 1_000_000n
      return (data.clock = now > data.clock ? now : data.clock + 1n)
    },
    knows: (userId) =>
      pbx.company.everybody.some((person) => person.userId === userId) ||
      formerColleagues.some(({ user_id }) => user_id === userId),
    written: (...message) => void pbx.approaches.emit('written', ...message),
    tell(userId, event, fields, except) {
      for (const client of pbx.clients)
        if (client.signIn.person.userId === userId && client !== except)
          client.send({ type: 'event', event, ...fields })
    },
  }
}
