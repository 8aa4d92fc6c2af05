// What every operation of the chat server needs: its data, its clock, and the way to its clients.
import { ChatErrorCode } from '#ui/chat/chat.wire.ts'
import type { ChatServerEvents } from '#ui/chat/chatEvents.wire.ts'
import type { Client } from '#sandbox/client.ts'
import { Refusal } from '#sandbox/server/refusal.ts'
import type { Chat, ChatData, ChatThread, Member, Post, Timeline } from './model.ts'
import { canSee, canSeeThread, type Reader } from './views.ts'

export const notFound = (what: string): Refusal => new Refusal(ChatErrorCode.NOT_FOUND, `No such ${what}`)
export const notAllowed = (): Refusal => new Refusal(ChatErrorCode.NOT_ALLOWED, 'Not allowed')

export interface ChatServer {
  data: ChatData
  /** The time now, later than any before. */
  tick(): bigint
  /** Whether somebody of that id is or was in the directory. */
  knows(userId: string): boolean
  /** A client has sent a message. */
  written(visit: Visit, post: Post, threadId: string | undefined): void
  /** Sends an event to a user's clients, but for one. */
  tell<Name extends keyof ChatServerEvents>(
    userId: string,
    event: Name,
    fields: ChatServerEvents[Name],
    except?: Client,
  ): void
}

/** The user who asks for something. People whom the sandbox plays have no client. */
export interface Actor {
  server: ChatServer
  userId: string
  client?: Client
}

/** Somebody who acts in one of their chats. */
export type Visit = Actor & Reader

export function enter(actor: Actor, sessionId: string): Visit {
  const chat = actor.server.data.chats.get(sessionId)
  const member = chat?.members.get(actor.userId)
  if (!chat || !member?.isListed) throw notFound('session')
  return { ...actor, chat, member }
}

/** Refuses what only those may do who haven't left the group. */
export function assertActive({ member }: { member: Member }): void {
  if (member.left) throw notAllowed()
}

/** The members who have the chat among their sessions. */
export const readersOf = (chat: Chat): Reader[] =>
  [...chat.members]
    .filter(([, member]) => member.isListed)
    .map(([userId, member]) => ({ chat, userId, member }))

export const activeReadersOf = (chat: Chat): Reader[] => readersOf(chat).filter(({ member }) => !member.left)

export function findThread(reader: Reader, threadId: string): ChatThread {
  const thread = reader.chat.threads.get(threadId)
  if (!thread || !canSeeThread(reader, thread)) throw notFound('thread')
  return thread
}

export interface Place {
  post: Post
  /** The thread in which the post is; none for the main list. */
  thread?: ChatThread
}

/** Finds a post in the main list or in any thread. */
export function locate(reader: Reader, id: string): Place | undefined {
  for (const thread of [undefined, ...reader.chat.threads.values()]) {
    const post = (thread ?? reader.chat).posts.findLast((candidate) => candidate.id === id)
    if (post) return canSee(reader, post, thread) ? { post, thread } : undefined
  }
  return undefined
}

export function findPost(reader: Reader, id: string): Place {
  const place = locate(reader, id)
  if (!place) throw notFound('message')
  return place
}

/** Notes a change for the next synchronisation, and gives what each event about it begins with. */
export function touch(
  { server, chat }: Pick<Visit, 'server' | 'chat'>,
  ...changed: (Post | Timeline | undefined)[]
): { session_id: string; timestamp: bigint } {
  const timestamp = server.tick()
  for (const record of [chat, ...changed]) if (record) record.modified = timestamp
  return { session_id: chat.id, timestamp }
}
