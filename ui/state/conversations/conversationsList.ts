// The signed-in user's conversations. Only the root store's mutations change the list.
import { toRaw } from 'vue'
import type { ChatSession } from '#ui/chat/records/chatSession.ts'
import { Conversation } from '#ui/state/conversations/conversation.ts'
import { readClosedChats } from '#ui/state/root/closedChats.ts'
import type { CallSession } from '#ui/calls/engine/records/callSession.ts'
import { store } from '#ui/state/store.ts'
import { session } from '#ui/state/session/session.ts'

type Predicate = (conversation: Conversation, index: number) => boolean

const NANOSECONDS_PER_MILLISECOND = 1_000_000n

/**
 * Entries stay in the order in which they came; each holds a chat, a call or both. The store hands out a proxy of the
 * list, which is why nothing in it is private by `#`.
 */
export class ConversationsList {
  conversations: Conversation[] = []

  at(index: number): Conversation | undefined {
    return this.conversations.at(index)
  }

  filter(predicate: Predicate): Conversation[] {
    return this.conversations.filter(predicate)
  }

  find(predicate: Predicate): Conversation | undefined {
    return this.conversations.find(predicate)
  }

  findIndex(predicate: Predicate): number {
    return this.conversations.findIndex(predicate)
  }

  /** A second call with the same party gets an entry of its own, which shows the same chat. */
  addCallSession(call: CallSession): void {
    const userId = store.state.contacts?.getByExtension(call.number ?? '')?.user_id
    const isChatWithCaller = ({ chat_session }: Conversation) => !!userId && chat_session?.remote === userId
    const entry = this.findToChange((conversation) => {
      const { call_session: held } = conversation
      if (held && !held.isSameCallSession(call)) return false
      return isChatWithCaller(conversation) || held?.number === call.number
    })
    if (entry) entry.call_session = call
    else {
      const chat = this.findToChange(isChatWithCaller)?.chat_session ?? null
      this.conversations.push(new Conversation(chat, call))
    }
  }

  addChatSession(session: ChatSession): void {
    const extension = store.state.contacts?.getByUserId(session.remote ?? '')?.extension
    const entry = this.findToChange(
      ({ chat_session, call_session }) =>
        (extension !== undefined && call_session?.number === extension) || chat_session?.id === session.id,
    )
    if (!entry) {
      this.conversations.push(new Conversation(session))
      return
    }
    entry.chat_session = session
    this.updateChatSession(session)
  }

  /** As `addChatSession` for each, in one pass: a synchronisation brings thousands. */
  addChatSessions(sessions: readonly ChatSession[]): void {
    const byId = new Map(sessions.map((chat) => [chat.id, toRaw(chat)]))
    const entries = toRaw(this).conversations
    const listed = new Set<string>()
    for (const [at, { chat_session: held, call_session: call }] of entries.entries()) {
      const caller = call && store.state.contacts?.getByExtension(call.number ?? '')?.user_id
      const chat = held ? byId.get(held.id) : sessions.find(({ remote }) => !!caller && remote === caller)
      if (!chat) continue
      listed.add(chat.id)
      const entry = chat === held ? undefined : this.conversations[at]
      if (entry) entry.chat_session = chat
    }
    const added = [...byId.values()].filter(({ id }) => !listed.has(id))
    if (added.length > 0) this.conversations = [...entries, ...added.map((chat) => new Conversation(chat))]
  }

  updateChatSession(session: ChatSession): void {
    for (const entry of this.entriesOfChat(session.id)) entry.chat_session = session
  }

  removeCallSessionByUid(uid: string): void {
    this.removeCall(({ call_session }) => call_session?.call.uid === uid)
  }

  removeCallSessionBySipId(callId: string): void {
    this.removeCall(({ call_session }) => call_session?.sip_session?.request.callId === callId)
  }

  removeChatSession(id: string): void {
    for (const entry of this.entriesOfChat(id))
      if (entry.call_session) entry.chat_session = null
      else this.conversations.splice(this.conversations.indexOf(entry), 1)
  }

  /** Both entries must exist. */
  moveCallSession(oldIndex: number, newIndex: number): void {
    const target = this.conversations[newIndex]
    const call = this.conversations[oldIndex]?.call_session
    if (!target || !call || oldIndex === newIndex) return
    target.call_session = call
    this.dropCall(oldIndex)
  }

  moveCreateCallSession(oldIndex: number): void {
    const call = this.conversations[oldIndex]?.call_session
    if (!call) return
    this.conversations.push(new Conversation(null, call))
    this.dropCall(oldIndex)
  }

  /** The chat to open in place of the one that is being deleted. */
  findFirstChatSession(deletedId: string): ChatSession | null {
    const chats = this.filter(({ chat_session, call_session }) => !call_session && !!chat_session?.message)
    const next = this.sortConversations(chats).find(({ chat_session }) => chat_session?.id !== deletedId)
    return next?.chat_session ?? null
  }

  /** The newest chat that is not closed. */
  findFirstActiveChatSession(): ChatSession | null {
    const closed = new Set(readClosedChats(session.currentUserId))
    const open = this.filter(({ chat_session }) => !!chat_session?.message && !closed.has(chat_session.id))
    return this.sortConversations(open)[0]?.chat_session ?? null
  }

  /** Sorts in place: calls without a chat, pinned chats, then the newest first. */
  sortConversations(conversations: Conversation[]): Conversation[] {
    return conversations.sort(compareConversations)
  }

  /** The search reads the raw list and not Vue's proxies: chats come by the thousand, and each is looked for among all. */
  private findToChange(predicate: Predicate): Conversation | undefined {
    return this.conversations[toRaw(this).conversations.findIndex(predicate)]
  }

  /** The entries that show a chat: more than one while there are several calls with the same party. */
  private entriesOfChat(id: string): Conversation[] {
    const hasChat = ({ chat_session }: Conversation) => chat_session?.id === id
    return toRaw(this).conversations.flatMap((entry, at) => (hasChat(entry) && this.conversations[at]) || [])
  }

  private removeCall(predicate: Predicate): void {
    const index = this.findIndex(predicate)
    const entry = this.conversations[index]
    if (!entry) return
    const { remote_extension, chat_session } = entry
    // An entry whose party isn't known has no other entry beside it.
    const isOnly =
      remote_extension === null ||
      this.filter((other) => other.remote_extension === remote_extension).length === 1
    if (chat_session && isOnly) entry.call_session = null
    else this.conversations.splice(index, 1)
  }

  private dropCall(index: number): void {
    const entry = this.conversations[index]
    if (entry?.chat_session) entry.call_session = null
    else if (entry) this.conversations.splice(index, 1)
  }
}

function compareConversations(a: Conversation, b: Conversation): number {
  const [first, second] = [a.chat_session, b.chat_session]
  if (!first || !second) return Number(!!first) - Number(!!second)
  if (first.pinned_timestamp !== second.pinned_timestamp)
    return first.pinned_timestamp > second.pinned_timestamp ? -1 : 1
  if (first.pinned_timestamp) return 0
  const [firstTime, secondTime] = [activityOf(first), activityOf(second)]
  return firstTime === secondTime ? 0 : firstTime > secondTime ? -1 : 1
}

/** In nanoseconds. A chat without messages counts from when it was made or chosen again. */
function activityOf({ message, timestamp }: ChatSession): bigint {
  return message?.timestamp ?? BigInt(Math.trunc(timestamp)) * NANOSECONDS_PER_MILLISECOND
}
