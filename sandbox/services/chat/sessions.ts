// What a user does with their own list of chats. Only their own clients hear of it.
import { ChatErrorCode } from '#ui/chat/chat.wire.ts'
import { Refusal } from '#sandbox/server/refusal.ts'
import { newChat, newMember, type Chat } from './model.ts'
import {
  activeReadersOf,
  notAllowed,
  notFound,
  touch,
  type Actor,
  type ChatServer,
  type Visit,
} from './server.ts'
import { toSession, type Reader } from './views.ts'

export const sessionsOf = ({ server, userId }: Actor): Reader[] =>
  [...server.data.chats.values()].flatMap((chat) => {
    const member = chat.members.get(userId)
    return member ? [{ chat, userId, member }] : []
  })

/** The id of two people's chat. They have only one, whoever begins it. */
export const directChatId = (a: string, b: string): string =>
  `chat-${[a, b]
    .map((userId) => userId.slice(-4))
    .sort()
    .join('-')}`

/** Begins a chat of two. The other one learns of it with its first message. */
export function createSession(actor: Actor, otherId: string): Visit {
  const { server, userId } = actor
  if (!server.knows(otherId)) throw notFound('user')
  const id = directChatId(userId, otherId)
  const chat = server.data.chats.get(id) ?? newChat(id, 0n)
  server.data.chats.set(id, chat)
  if (!chat.members.has(otherId)) chat.members.set(otherId, newMember({ isListed: false }))
  const member = Object.assign(chat.members.get(userId) ?? newMember(), { isListed: true })
  chat.members.set(userId, member)
  const visit = { ...actor, chat, member }
  server.tell(userId, 'chat_event_session_created', { ...touch(visit), session: toSession(visit) })
  return visit
}

/** Called before a post: whoever doesn't have this chat of two among their sessions gets it. */
export function listForAll(server: ChatServer, chat: Chat): void {
  if (chat.group) return
  for (const [userId, member] of chat.members) {
    if (member.isListed) continue
    member.isListed = true
    const session = toSession({ chat, userId, member })
    server.tell(userId, 'chat_event_remote_session_created', { ...touch({ server, chat }), session })
  }
}

/** Deletes a chat from the user's list. A group has to be left first. */
export function deleteSession(visit: Visit): void {
  const { server, chat, member, userId } = visit
  if (chat.group && !member.left) throw notAllowed()
  const { timestamp } = touch(visit)
  Object.assign(member, {
    isListed: false,
    cleared: timestamp,
    reset: timestamp,
    pinned: 0n,
    markedUnread: false,
  })
  server.tell(userId, 'chat_event_sessions_deleted', { sessions: [chat.id], timestamp })
}

export function pinSession(visit: Visit): void {
  if (visit.member.pinned) return
  const head = touch(visit)
  visit.member.pinned = head.timestamp
  visit.server.tell(visit.userId, 'chat_event_session_pinned', head)
}

export function unpinSession(visit: Visit): void {
  visit.member.pinned = 0n
  visit.server.tell(visit.userId, 'chat_event_session_unpinned', touch(visit))
}

/** Moves a pinned chat. Those above it move up by one, as they do in every client, so that no two have the same place. */
export function reorderSession(visit: Visit, timestamp: bigint): void {
  const { server, userId, member } = visit
  if (!member.pinned || timestamp <= 0n)
    throw new Refusal(ChatErrorCode.NOT_FOUND, 'The session is not pinned')
  if (member.pinned !== timestamp) {
    const others = sessionsOf(visit).filter((other) => other.member.pinned && other.member !== member)
    const above = others.filter((other) => other.member.pinned >= timestamp)
    for (const other of above.length < others.length ? above : []) {
      other.member.pinned++
      touch({ server, chat: other.chat })
    }
  }
  member.pinned = timestamp
  server.tell(userId, 'chat_event_session_pinned', { ...touch(visit), timestamp })
}

export function markUnread(visit: Visit): void {
  visit.member.markedUnread = true
  visit.server.tell(visit.userId, 'chat_event_session_unread', touch(visit))
}

export function mute(visit: Visit, muted: boolean): void {
  visit.member.muted = muted
  visit.server.tell(visit.userId, 'chat_event_session_muted', { ...touch(visit), muted })
}

export function type({ server, chat, member, userId: from }: Visit): void {
  for (const { userId } of member.left ? [] : activeReadersOf(chat))
    if (userId !== from)
      server.tell(userId, 'chat_event_typing', { session_id: chat.id, timestamp: server.tick(), from })
}
