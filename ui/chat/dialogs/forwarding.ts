// Sends copies of a message to chats, and to colleagues with whom there is no chat yet.
import { matchesPerson } from '#ui/chat/conversations/entries.ts'
import { ChatAPI } from '#ui/chat/engine/chatApi.ts'
import { database } from '#ui/chat/engine/chatDatabase.ts'
import { ThreadEventsInternal } from '#ui/chat/engine/emitter.ts'
import { formatMentionMessage } from '#ui/chat/engine/text/mentions.ts'
import { dispatchMessage } from '#ui/chat/messages/window/outgoing.ts'
import { distinctNameOfTarget, nameOfTarget, type Target } from '#ui/chat/picker/targets.ts'
import type { ChatSession } from '#ui/chat/records/chatSession.ts'
import {
  MessageStatus,
  MessageType,
  MSG_TIMEOUT,
  nowTimestamp,
  type Message,
} from '#ui/chat/records/message.ts'
import { MessageFactory } from '#ui/chat/records/messageFactory.ts'
import { t } from '#ui/foundation/internationalisation.ts'
import { toast } from '#ui/kit/feedback/toast.ts'
import { isWriting } from '#ui/kit/keys/user.ts'
import { Contact } from '#ui/state/directory/contact.ts'
import { dispatch, store } from '#ui/state/store.ts'

/** The chats that have a message and can be written to: the pinned ones, then the newest first. */
export function recentChats(): ChatSession[] {
  const { sessions, features } = store.state.chat
  return sessions
    .filter(({ message, group, remote_extension }) => message && (group ? group.active : remote_extension))
    .map((session) => ({
      session,
      pin: features.pinSessionEnabled ? session.pinned_timestamp : 0n,
      time: session.message?.timestamp ?? 0n,
    }))
    .sort((a, b) => Number(b.pin - a.pin || b.time - a.time))
    .map(({ session }) => session)
}

export const matchesChat = (session: ChatSession, filter: string): boolean =>
  matchesPerson({ name: nameOfTarget(session), extension: session.remote_extension }, filter)

/** A mention becomes plain text: it mustn't call somebody into a chat that he isn't in. */
function makeMessage({ type, text, file, isMentionType }: Message, session_id: string): Message {
  const content = file ? { ...file } : isMentionType ? formatMentionMessage(text) : text
  return MessageFactory.createMessage({
    session_id,
    type: isMentionType ? MessageType.TEXT : type,
    body: { from: store.state.currentUser.user_id, status: MessageStatus.SENDING, deleted: false, content },
    timestamp: nowTimestamp(),
  })
}

/**
 * Asks the server for a chat with that user. Gives none if it takes too long: a message mustn't arrive days after it
 * was forwarded.
 */
function createSession(userId: string): Promise<ChatSession | undefined> {
  return new Promise((resolve) => {
    const timer = setTimeout(() => finish(), MSG_TIMEOUT)
    const off = ChatAPI.emitter.on(
      'chat_session_created',
      (session) => session.remote === userId && finish(session),
    )
    function finish(session?: ChatSession): void {
      clearTimeout(timer)
      off()
      resolve(session)
    }
    ChatAPI.sessionCreate(userId)
  })
}

const sessionOf = (target: Target): ChatSession | undefined =>
  target instanceof Contact
    ? store.state.chat.sessions.find(({ remote }) => remote === target.user_id)
    : store.getters['chat/sessionsById'].get(target.id)

function open({ id, remote_extension: extension }: ChatSession): Promise<void> {
  return extension ? dispatch('selectExtension', { extension }) : dispatch('selectSession', id)
}

/** @param chosen the message as it was when the dialog opened */
export async function forwardMessage(chosen: Message, targets: readonly Target[]): Promise<void> {
  const sender = store.state.currentUser.user_id
  const db = database()
  async function sendTo(target: Target): Promise<void> {
    const held = sessionOf(target)
    const session = held ?? (target instanceof Contact ? await createSession(target.user_id) : undefined)
    // After a lost link, no edit or deletion reaches the message that the dialog holds.
    const message = (await db.getById(chosen.id)) ?? chosen
    if (store.state.currentUser.user_id !== sender) return
    const hasLeft = session?.group && !session.group.active
    if (!session || hasLeft || message.deleted) {
      toast.error(t('chat.forward-failed', { name: distinctNameOfTarget(target) }))
      return
    }
    const copy = makeMessage(message, session.id)
    dispatchMessage(copy)
    ChatAPI.emitter.emit(ThreadEventsInternal.NOTIFY_CHAT_COMPONENT_TO_FORWARD, session.id, copy)
    // The only target's chat opens. One that had to be made comes late, when the user may be writing to somebody else.
    if (targets.length === 1 && (held || !isWriting())) await open(session)
  }
  await Promise.all(targets.map(sendTo))
}
