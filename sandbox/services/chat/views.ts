// A chat as one of its members sees it, in the records of the wire.
import type {
  ChatGroup,
  MessageRecord,
  ReactionInfo,
  ServerSession,
  ServerThread,
} from '#ui/chat/chat.wire.ts'
import type { Chat, ChatThread, Group, Mark, Member, Post, Timeline } from './model.ts'

export interface Reader {
  chat: Chat
  userId: string
  member: Member
}

const groupOf = ({ chat, member }: Reader): Group | undefined => member.left?.group ?? chat.group

export function canSee(reader: Reader, post: Post, thread?: ChatThread): boolean {
  const { member, userId } = reader
  if (thread && !canSeeThread(reader, thread)) return false
  const hasJoined = post.time >= member.joined || !!groupOf(reader)?.isShared
  const hasLeft = !!member.left && post.time > member.left.time
  return hasJoined && !hasLeft && post.time > member.cleared && (post.audience?.includes(userId) ?? true)
}

export const canSeeThread = (reader: Reader, { root }: ChatThread): boolean => canSee(reader, root)

export const isDeletedFor = (userId: string, post: Post): boolean =>
  post.deleted ?? post.deletedFor?.includes(userId) ?? false

export const postsOf = (reader: Reader, thread?: ChatThread): Post[] =>
  (thread ?? reader.chat).posts.filter((post) => canSee(reader, post, thread))

/** The posts that a member sees, without the deleted ones. */
export const livePostsOf = (reader: Reader, thread?: ChatThread): Post[] =>
  postsOf(reader, thread).filter((post) => !isDeletedFor(reader.userId, post))

export const threadsOf = (reader: Reader): ChatThread[] =>
  [...reader.chat.threads.values()].filter((thread) => canSeeThread(reader, thread))

export const upTo = (marks: Map<string, Mark>, userId: string): bigint => marks.get(userId)?.upTo ?? 0n

/** Up to which time a member has read. What was written before they joined is no news to them. */
function readUpTo({ userId, member }: Reader, { seen }: Timeline): bigint {
  const mark = upTo(seen, userId)
  return mark < member.joined ? member.joined - 1n : mark
}

/** How many posts a member hasn't read. Events count too, even about the user's own doings. */
export function unreadOf(reader: Reader, thread?: ChatThread): number {
  const seen = readUpTo(reader, thread ?? reader.chat)
  return livePostsOf(reader, thread).filter(({ time, from }) => time > seen && from !== reader.userId).length
}

/**
 * The status of a post. For one's own it tells how far it has got with anybody, for another's whether one has seen it.
 */
function statusOf(reader: Reader, post: Post, list: Timeline): string {
  const { userId } = reader
  const { seen, delivered } = list
  if (post.from !== userId) return post.from && readUpTo(reader, list) >= post.time ? 'seen' : 'sent'
  const hasReached = (marks: Map<string, Mark>) =>
    [...marks].some(([other, mark]) => other !== userId && mark.upTo >= post.time)
  if (hasReached(seen)) return 'seen'
  return hasReached(delivered) ? 'delivered' : 'sent'
}

const reactionsOf = (userId: string, { reactions = [] }: Post): ReactionInfo => ({
  reaction_type: reactions.at(-1)?.type ?? 0,
  my_reaction_type: reactions.find((reaction) => reaction.userId === userId)?.type ?? 0,
  reaction_count: reactions.length,
})

/** The type and subtype with which a post travels: voice messages are files, and mentions are texts. */
export function typesOf({ type }: Post): { type: string; subtype?: string } {
  if (type === 'voice') return { type: 'file', subtype: type }
  return type === 'mention' ? { type: 'text', subtype: type } : { type }
}

export function toMessage(reader: Reader, post: Post, thread?: ChatThread): MessageRecord {
  const { chat, userId } = reader
  const deleted = isDeletedFor(userId, post)
  const status = statusOf(reader, post, thread ?? chat)
  return {
    id: post.id,
    session_id: chat.id,
    ...typesOf(post),
    timestamp: post.time,
    body: post.event
      ? { ...post.event, status }
      : { from: post.from, status, content: deleted ? '' : post.content, deleted },
    ...(post.replyTo && { reply_msg_id: post.replyTo }),
    ...(post.reactions && { reaction_info: reactionsOf(userId, post) }),
    ...(post.edited && !deleted && { edited_timestamp: post.edited }),
    ...(thread && { thread_id: thread.root.id }),
    ...(chat.threads.has(post.id) && { thread_root: true }),
  }
}

export function toThread(reader: Reader, thread: ChatThread): ServerThread {
  const { root, name, origin, muted } = thread
  const newest = livePostsOf(reader, thread).at(-1)
  return {
    id: root.id,
    session_id: reader.chat.id,
    name,
    origin,
    unread: unreadOf(reader, thread),
    muted: muted.get(reader.userId) ?? reader.userId !== origin,
    ...(newest && { message: toMessage(reader, newest, thread) }),
  }
}

export const activeMembersOf = ({ members }: Chat): string[] =>
  [...members].filter(([, member]) => !member.left).map(([userId]) => userId)

const toGroup = ({ chat, member }: Reader, group: Group): ChatGroup => ({
  name: group.name,
  admin: group.admin,
  participant_count: member.left ? 0 : activeMembersOf(chat).length,
  active: !member.left,
  muted: member.muted,
  group_type: group.isShared ? 'shared' : 'standard',
  icon: group.icon,
  participants_hash: String(group.membersChanged),
})

export function pinOf(reader: Reader): Chat['pin'] {
  const { chat, member, userId } = reader
  return chat.pin && !member.left && canSee(reader, chat.pin.post) && !isDeletedFor(userId, chat.pin.post)
    ? chat.pin
    : undefined
}

export function toSession(reader: Reader): ServerSession {
  const { chat, member, userId } = reader
  const group = groupOf(reader)
  const posts = livePostsOf(reader)
  const newest = posts.at(-1)
  const pin = pinOf(reader)
  const remote = [...chat.members.keys()].find((other) => other !== userId) ?? userId
  return {
    id: chat.id,
    ...(group ? { type: 'group_chat', group: toGroup(reader, group) } : { type: 'chat', remote }),
    unread: unreadOf(reader),
    last_delivered_msg_id: posts.findLast(({ time }) => time <= upTo(chat.delivered, userId))?.id,
    pinned_timestamp: member.pinned,
    marked_unread: member.markedUnread,
    ...(pin && {
      pinned_message: { message: toMessage(reader, pin.post), user_id: pin.by, timestamp: pin.time },
    }),
    message: newest ? toMessage(reader, newest) : null,
  }
}
