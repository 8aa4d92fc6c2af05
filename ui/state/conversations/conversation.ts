// One entry of the conversations list: a chat, a call, or both with the same party. All else is derived when read.
import type { ChatSession } from '#ui/chat/records/chatSession.ts'
import type { CallSession } from '#ui/calls/engine/records/callSession.ts'
import { store } from '#ui/state/store.ts'
import type { ArchivedUserRecord } from '#ui/session/directory.wire.ts'

export const ConversationType = {
  CONV_SINGLE_INTERNAL: 1,
  /** A call with a number outside the directory. */
  CONV_SINGLE_EXTERNAL: 2,
  CONV_CONF: 3,
  CONV_GROUP: 4,
} as const
export type ConversationType = (typeof ConversationType)[keyof typeof ConversationType]

export class Conversation {
  chat_session: ChatSession | null
  call_session: CallSession | null

  constructor(chatSession: ChatSession | null = null, callSession: CallSession | null = null) {
    this.chat_session = chatSession
    this.call_session = callSession
  }

  get id(): string | null {
    return this.chat_session?.id || (this.call_session?.sip_id ?? null)
  }

  get type(): ConversationType | null {
    if (this.chat_session)
      return this.chat_session.group ? ConversationType.CONV_GROUP : ConversationType.CONV_SINGLE_INTERNAL
    if (!this.call_session) return null
    if (this.call_session.confid) return ConversationType.CONV_CONF
    const number = this.call_session.call.connectedNum
    return store.state.contacts?.getByExtension(number)
      ? ConversationType.CONV_SINGLE_INTERNAL
      : ConversationType.CONV_SINGLE_EXTERNAL
  }

  /** The chat partner's record, when the partner has left the directory. */
  get archived(): ArchivedUserRecord | undefined {
    return store.getters.archivedUsersById.get(this.user_id ?? '')
  }

  get remote_extension(): string | null {
    if (!this.chat_session) return this.call_session?.number ?? null
    if (this.type === ConversationType.CONV_GROUP || this.archived) return null
    return store.state.contacts?.getByUserId(this.chat_session.remote ?? '')?.extension ?? null
  }

  get remote_name(): string | null {
    const extension = this.remote_extension
    return extension === null ? null : (store.state.contacts?.getByExtension(extension)?.name ?? null)
  }

  get user_id(): string | null {
    return this.chat_session?.remote ?? null
  }
}
