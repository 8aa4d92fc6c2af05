// Sends copies of a message to chats, and to colleagues with whom there is no chat yet.
import { matchesPerson } from '#ui/chat/conversations/entries.ts'
import { ChatAPI } from '#ui/chat/engine/chatApi.ts'
import { formatMentionMessage } from '#ui/chat/engine/text/mentions.ts'
import { dispatchMessage } from '#ui/chat/messages/window/outgoing.ts'
import { nameOfTarget, type Target } from '#ui/chat/picker/targets.ts'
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
import { Contact } from '#ui/state/directory/contact.ts'
import { dispatch, store } from '#ui/state/store.ts'
import type { MessageMenuBus } from '#ui/widgets/contextMenu/slots.ts'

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

/** None when the server hasn't made it in time: a message mustn't arrive days after it was forwarded. */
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

async function sessionOf(target: Target): Promise<ChatSession | undefined> {
  if (!(target instanceof Contact)) return store.getters['chat/sessionsById'].get(target.id)
  return (
    store.state.chat.sessions.find(({ remote }) => remote === target.user_id) ?? createSession(target.user_id)
  )
}

function open({ id, remote_extension: extension }: ChatSession): Promise<void> {
  return extension ? dispatch('selectExtension', { extension }) : dispatch('selectSession', id)
}

/** @param bus of the view that the message came from */
export async function forwardMessage(
  message: Message,
  targets: readonly Target[],
  bus: MessageMenuBus | null,
): Promise<void> {
  const sender = store.state.currentUser.user_id
  async function sendTo(target: Target): Promise<void> {
    const session = await sessionOf(target)
    if (store.state.currentUser.user_id !== sender) return
    if (!session || message.deleted) {
      toast.error(t('chat.forward-failed', { name: nameOfTarget(target) }))
      return
    }
    const copy = makeMessage(message, session.id)
    dispatchMessage(copy)
    bus?.emit('message-forwarded', session.id, copy)
    if (targets.length === 1) await open(session)
  }
  await Promise.all(targets.map(sendTo))
}
