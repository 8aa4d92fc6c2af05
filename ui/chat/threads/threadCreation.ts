// The first messages of a thread wait here until the server has made it. They are kept by the thread's root and not in
// the panel, which may show another thread by then.
import { ChatAPI } from '#ui/chat/engine/chatApi.ts'
import { database } from '#ui/chat/engine/chatDatabase.ts'
import { ThreadEventsInternal } from '#ui/chat/engine/emitter.ts'
import { keepFirstReply, keptFirstReplies } from '#ui/chat/engine/firstReplies.ts'
import { dispatchMessage, renew } from '#ui/chat/messages/window/outgoing.ts'
import { MessageStatus, MSG_TIMEOUT, type Message } from '#ui/chat/records/message.ts'
import { shownName } from '#ui/chat/threads/threadNames.ts'
import { t } from '#ui/foundation/internationalisation.ts'
import { toast } from '#ui/kit/feedback/toast.ts'
import { store } from '#ui/state/store.ts'

interface Creation {
  queuedMessages: Set<Message>
  /** Runs while the server is asked to make the thread. */
  timer?: ReturnType<typeof setTimeout>
}

const creations = new Map<string, Creation>()

/** The key has the user's id, since a root has the same id for every member who signs in here. */
const keyOf = (rootId: string) => `${store.state.currentUser.user_id}/${rootId}`

/**
 * The messages that wait for their thread, also those that have failed, and texts from before a reload: the user can
 * still send them again.
 */
export function queuedMessages(rootId: string): Message[] {
  const queued = [...(creations.get(keyOf(rootId))?.queuedMessages ?? [])]
  const kept = keptFirstReplies(rootId)
  // A text may have gone out meanwhile, after a lost link.
  const isWaiting = (message: Message) => !message.isFileUploaded || kept.some(({ id }) => id === message.id)
  return [...queued.filter(isWaiting), ...kept.filter(({ id }) => !queued.some((one) => one.id === id))]
}

export function unqueue(rootId: string, messageId: string): void {
  const queue = creations.get(keyOf(rootId))?.queuedMessages
  for (const message of queue ?? []) if (message.id === messageId) queue?.delete(message)
}

export function sendInNewThread(message: Message, name: string): void {
  const key = keyOf(message.thread_id)
  const creation = creations.get(key) ?? { queuedMessages: new Set() }
  creations.set(key, creation)
  creation.queuedMessages.add(message)
  keepFirstReply(message, name)
  if (creation.timer) return
  ChatAPI.sessionThreadCreate(message.session_id, message.thread_id, name)
  creation.timer = setTimeout(() => {
    delete creation.timer
    for (const queued of creation.queuedMessages) queued.status = MessageStatus.FAILED
    toast.error(t('chat.thread-not-created'))
  }, MSG_TIMEOUT)
}

/** Sends a message in a thread that isn't open, for which the local store must tell whether it exists. */
export async function sendInThread(message: Message): Promise<void> {
  const [db, id] = [database(), message.thread_id]
  if (await db.getThreadById(id)) dispatchMessage(message)
  else sendInNewThread(message, shownName((await db.getById(id))?.text ?? ''))
}

ChatAPI.emitter.on(ThreadEventsInternal.CREATED, ({ id }) => {
  const creation = creations.get(keyOf(id))
  // Messages that have failed aren't sent unasked when somebody else starts the thread later.
  if (!creation?.timer) return
  clearTimeout(creation.timer)
  creations.delete(keyOf(id))
  for (const message of creation.queuedMessages) {
    renew(message)
    dispatchMessage(message)
  }
})
