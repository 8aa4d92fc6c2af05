// What the `chat` module of the store holds, and how its parts find a session in it.
import { markRaw, toRaw } from 'vue'
import { ChatEventQueue } from '#ui/chat/engine/store/chatEventQueue.ts'
import { ChatConfig, ChatFeatures } from '#ui/chat/records/chatFeatures.ts'
import type { ChatSession } from '#ui/chat/records/chatSession.ts'
import type { Message } from '#ui/chat/records/message.ts'
import type { TypingState } from '#ui/chat/records/typingState.ts'

/** A message that a view scrolls to as soon as it has it. */
export interface JumpTarget {
  sessionId: string
  messageId: string
  /** Null for a message of the main list. */
  threadId: string | null
}

export const chatState = () => ({
  /** The sessions in the order in which they came; the lists sort for themselves. */
  sessions: [] as ChatSession[],
  sessionsTyping: [] as TypingState[],
  /** The server's time up to which the chat is synchronised. */
  sessionsTimestamp: null as bigint | null,
  /** The `sessionsTimestamp` that was stored before this sign-in. */
  previousSessionsTimestamp: null as bigint | null,
  // A proxy could not reach the queue's private fields.
  pendingChatEvents: markRaw(new ChatEventQueue(['chat_event_typing', 'chat_event_connection_state'])),
  /** The messages that replies quote; null for one that can't be had. */
  cachedRepliedMessages: new Map<string, Message | null>(),
  /** The object URLs of voice messages, by message id. They are revoked when they leave the cache. */
  cachedVoiceMessages: new Map<string, string>(),
  pendingJumpMessage: null as JumpTarget | null,
  playingVoiceMessageId: '',
  features: new ChatFeatures(),
  config: new ChatConfig(),
  /** The ids of messages that the user wants to see without formatting. */
  plainTextMessages: [] as string[],
  groupsWithIconUpdateInProgress: new Set<string>(),
})

export type ChatState = ReturnType<typeof chatState>

/**
 * Finds a session whose changes the views will see. The search goes behind Vue's proxies, since chats come by the
 * thousand.
 */
export function findSession({ sessions }: Readonly<ChatState>, id: string): ChatSession | undefined {
  return sessions[toRaw(sessions).findIndex((session) => session.id === id)]
}

/** Sorts in place, the newest pin first. Of two with the same time the moved one is the lower. */
export function sortPinnedSessions(sessions: ChatSession[], movedId: string): ChatSession[] {
  return sessions.sort((a, b) => {
    if (a.pinned_timestamp !== b.pinned_timestamp) return a.pinned_timestamp > b.pinned_timestamp ? -1 : 1
    return Number(a.id === movedId) - Number(b.id === movedId)
  })
}
