// Threads of replies under a message. Whoever can see the root has the thread.
import { ThreadEvents } from '#ui/chat/chatEvents.wire.ts'
import { newTimeline, type ChatThread } from './model.ts'
import { assertActive, findPost, findThread, notAllowed, readersOf, touch, type Visit } from './server.ts'
import { canSeeThread } from './views.ts'

const followersOf = ({ chat }: Visit, thread: ChatThread): string[] =>
  readersOf(chat)
    .filter((reader) => canSeeThread(reader, thread))
    .map(({ userId }) => userId)

/** Finds a thread that the user may change: its creator may, and the group's administrator. */
function ownThread(visit: Visit, id: string): ChatThread {
  assertActive(visit)
  const thread = findThread(visit, id)
  if (![thread.origin, visit.chat.group?.admin].includes(visit.userId)) throw notAllowed()
  return thread
}

/** Begins a thread. If two begin the same one, the second is told of the first one's. */
export function createThread(visit: Visit, rootId: string, title: string): void {
  assertActive(visit)
  const { server, chat } = visit
  const { post: root, thread: outer } = findPost(visit, rootId)
  if (outer || root.event) throw notAllowed()
  const known = chat.threads.get(rootId)
  const thread = known ?? {
    ...newTimeline(0n),
    root,
    name: title,
    origin: visit.userId,
    muted: new Map<string, boolean>(),
  }
  chat.threads.set(rootId, thread)
  const event = { ...touch(visit, thread, root), thread_id: rootId, name: thread.name, origin: thread.origin }
  for (const userId of known ? [visit.userId] : followersOf(visit, thread))
    server.tell(userId, ThreadEvents.CREATED, event)
}

export function renameThread(visit: Visit, id: string, name: string): void {
  const thread = Object.assign(ownThread(visit, id), { name })
  const event = { ...touch(visit, thread), thread_id: id, name }
  for (const userId of followersOf(visit, thread)) visit.server.tell(userId, ThreadEvents.RENAMED, event)
}

export function deleteThread(visit: Visit, id: string): void {
  const thread = ownThread(visit, id)
  const event = { ...touch(visit, thread.root), thread_id: id }
  visit.chat.threads.delete(id)
  visit.chat.deletedThreads.set(id, event.timestamp)
  for (const userId of followersOf(visit, thread)) visit.server.tell(userId, ThreadEvents.DELETED, event)
}

export function muteThread(visit: Visit, id: string, muted: boolean): void {
  const thread = findThread(visit, id)
  thread.muted.set(visit.userId, muted)
  visit.server.tell(visit.userId, ThreadEvents.MUTED, { ...touch(visit, thread), thread_id: id, muted })
}
