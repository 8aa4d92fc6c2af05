// Nora's chats of the last year. Her colleagues have them too, as far as they take part.
import { noChats, type ChatData } from '#sandbox/services/chat/model.ts'
import { writeDirectChats } from './directChats.ts'
import { writeGroups } from './groupChats.ts'

export function demoChats(): ChatData {
  const data = { ...noChats(), clock: BigInt(Date.now()) * 1_000_000n }
  writeDirectChats(data)
  writeGroups(data)
  return data
}
