// Messages: sending them, and all that changes them later. Whoever can see a message hears of its changes.
import { randomUUID } from 'node:crypto'
import { ReactionStatus, type MessageBody } from '#ui/chat/chat.wire.ts'
import { ThreadEvents, type RecordedEvent } from '#ui/chat/chatEvents.wire.ts'
import type { Chat, Post } from './model.ts'
import {
  activeReadersOf,
  assertActive,
  findPost,
  findThread,
  locate,
  notAllowed,
  notFound,
  readersOf,
  touch,
  type Place,
  type Visit,
} from './server.ts'
import { listForAll } from './sessions.ts'
import { canSee, isDeletedFor, pinOf, toMessage, typesOf, type Reader } from './views.ts'

export type Draft = Pick<Post, 'id' | 'type' | 'content' | 'replyTo' | 'mentions'>

const witnessesOf = ({ chat }: Visit, { post, thread }: Place): Reader[] =>
  readersOf(chat).filter((reader) => canSee(reader, post, thread))

const idsOf = ({ post, thread }: Place) => ({ msg_id: post.id, thread_id: thread?.root.id })

function contentOf(post: Post) {
  const { type, subtype } = typesOf(post)
  return { msg_type: type, subtype, body: post.content }
}

/** Whether an id is in use, also by a message that its writer has cleared away since. */
const isTaken = ({ posts, threads }: Chat, id: string): boolean =>
  [posts, ...[...threads.values()].map((thread) => thread.posts)].some((list) =>
    list.some((post) => post.id === id),
  )

/** Sends a message. One that comes a second time is only acknowledged again. */
export function send(visit: Visit, draft: Draft, threadId?: string): Post {
  const { server, chat, userId: from, client } = visit
  const acknowledge = (place: Place) => {
    const receipt = { session_id: chat.id, timestamp: place.post.time, ...idsOf(place) }
    client?.send({ type: 'event', event: 'chat_event_msg_sent', ...receipt })
    return place.post
  }
  const known = locate(visit, draft.id)
  if (known ? known.post.from !== from : isTaken(chat, draft.id)) throw notAllowed()
  if (known) return acknowledge(known)
  assertActive(visit)
  const thread = threadId ? findThread(visit, threadId) : undefined
  if (!thread) listForAll(server, chat)

  const head = touch(visit, thread)
  const post: Post = { ...draft, from, time: head.timestamp }
  const place = { post, thread }
  ;(thread ?? chat).posts.push(post)
  acknowledge(place)
  const event = { ...head, ...idsOf(place), ...contentOf(post), from, reply_msg_id: post.replyTo }
  for (const { userId } of witnessesOf(visit, place))
    if (userId === from)
      server.tell(from, thread ? ThreadEvents.CARBON_COPY : 'chat_event_carbon_copy', event, client)
    else {
      const mentioned = post.mentions?.includes(userId)
      server.tell(userId, thread ? ThreadEvents.MESSAGE_RECEIVED : 'chat_event_msg', { ...event, mentioned })
    }
  return post
}

/** Puts an event into the conversation, and gives the fields with which its announcement begins. */
export function record(visit: Visit, event: MessageBody, audience?: string[]): RecordedEvent {
  const head = { ...touch(visit), id: randomUUID() }
  visit.chat.posts.push({
    id: head.id,
    time: head.timestamp,
    from: '',
    type: 'event',
    content: '',
    event,
    audience,
  })
  return head
}

function findLive(visit: Visit, id: string): Place {
  const place = findPost(visit, id)
  if (isDeletedFor(visit.userId, place.post) || place.post.event) throw notFound('message')
  return place
}

export function edit(visit: Visit, { id, type, content, mentions }: Draft): void {
  assertActive(visit)
  const place = findLive(visit, id)
  const { post, thread } = place
  if (post.from !== visit.userId) throw notAllowed()
  const head = touch(visit, post, thread)
  Object.assign(post, { type, content, mentions, edited: head.timestamp })
  const event = { ...head, ...idsOf(place), ...contentOf(post), edited_timestamp: head.timestamp }
  for (const { userId } of witnessesOf(visit, place))
    if (!isDeletedFor(userId, post))
      visit.server.tell(userId, thread ? ThreadEvents.MESSAGE_EDITED : 'chat_event_msg_edited', event)
}

/**
 * Sets a reaction; without a type it is taken back. The server says whether it is a new one, since each of two devices
 * may think that it was the first.
 */
export function react(visit: Visit, id: string, type: number | undefined): void {
  assertActive(visit)
  const { server, userId: from } = visit
  const place = findLive(visit, id)
  const { post, thread } = place
  const others = post.reactions?.filter(({ userId }) => userId !== from) ?? []
  const hadOne = others.length < (post.reactions?.length ?? 0)
  if (!type && !hadOne) return
  const head = touch(visit, post, thread)
  post.reactions = type ? [...others, { userId: from, type, time: head.timestamp }] : others
  const change = type ? ReactionStatus.UPDATE : ReactionStatus.DELETE
  const reaction = {
    from,
    reaction_type: post.reactions.at(-1)?.type,
    reaction_status: hadOne ? change : ReactionStatus.NEW,
  }
  for (const { userId } of witnessesOf(visit, place))
    server.tell(userId, thread ? ThreadEvents.MESSAGE_REACTION : 'chat_event_msg_reaction', {
      ...head,
      ...idsOf(place),
      ...reaction,
    })
}

export function remove(visit: Visit, id: string, forEveryone: boolean): void {
  const { server, chat, userId: from } = visit
  const place = findLive(visit, id)
  const { post, thread } = place
  if (forEveryone && post.from !== from && chat.group?.admin !== from) throw notAllowed()
  const told = witnessesOf(visit, place).filter(
    ({ userId }) => (forEveryone || userId === from) && !isDeletedFor(userId, post),
  )
  const losingPin = told.filter((reader) => pinOf(reader)?.post === post)
  const head = touch(visit, post, thread)
  if (forEveryone) Object.assign(post, { deleted: true, content: '' })
  else post.deletedFor = [...(post.deletedFor ?? []), from]
  const event = { ...head, msg_ids: [id], thread_id: thread?.root.id }
  for (const { userId } of told)
    server.tell(userId, thread ? ThreadEvents.MESSAGES_DELETED : 'chat_event_msgs_deleted', event)
  for (const { userId } of losingPin) server.tell(userId, 'chat_event_pinned_message_removed', head)
}

/** Pins a message; without an id, unpins the pinned one. */
export function pin(visit: Visit, id: string | undefined): void {
  assertActive(visit)
  const { server, chat, userId: by } = visit
  const place = id === undefined ? undefined : findLive(visit, id)
  if (place?.thread) throw notAllowed()
  if (!place && !chat.pin) return
  listForAll(server, chat)
  const kind = place ? 'message_pinned' : 'message_unpinned'
  const head = record(visit, { event: kind, user_id: by })
  chat.pin = place && { post: place.post, by, time: head.timestamp }
  for (const reader of activeReadersOf(chat)) {
    const shown = pinOf(reader)?.post
    server.tell(reader.userId, `chat_event_${kind}`, {
      ...head,
      user_id: by,
      message: shown && toMessage(reader, shown),
    })
  }
}
