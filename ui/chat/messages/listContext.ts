// What a list of messages tells every row in it, and what the rows ask of the view around the list.
import { inject, provide, type InjectionKey } from 'vue'
import type { ChatSession } from '#ui/chat/records/chatSession.ts'
import type { Message } from '#ui/chat/records/message.ts'
import type { Emitter } from '#ui/foundation/emitter.ts'

export const ChatContextId = { CHAT: 'chat', THREAD: 'thread', SEGMENT: 'message-list-segment' } as const
export type ChatContextId = (typeof ChatContextId)[keyof typeof ChatContextId]

export interface BusEvents {
  cmd_message_resend: [messageId: string]
  cmd_message_send_seen: []
  /** The user wants to see a quoted message. */
  cmd_open_replied_msg_dialog: [message: Message]
  'message-deleted-locally': [message: { sessionId: string; msgId: string }]
  'open-delete-message-dialog': [message: Message]
  'pinned-dialog-thumbnail-loaded': [messageId: string]
}

/** Carries events between a view and the rows of its list. Each view has its own. */
export type MessageBus = Emitter<BusEvents>

export interface ListContext {
  readonly bus: MessageBus
  readonly contextId: ChatContextId
  readonly chatSession: ChatSession
  /** The user has left the group, or the other party the company. */
  readonly isInactive: boolean
  /** The id of the pinned message, in the dialog that shows it; otherwise empty. */
  readonly pinnedMsgId: string
}

const key: InjectionKey<ListContext> = Symbol('messagesList')

export const provideListContext = (context: ListContext): void => provide(key, context)

export function useListContext(): ListContext {
  const context = inject(key)
  if (!context) throw new Error('A message is shown outside a list')
  return context
}
