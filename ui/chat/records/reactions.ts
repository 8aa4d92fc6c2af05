// Reactions to a message: the summary that every message carries, and who saw it, got it and reacted in detail.
import {
  ReactionStatus,
  type MessageInfoRecord,
  type ReactionInfo,
  type Timestamp,
  type UserMoment,
} from '#ui/chat/chat.wire.ts'
import type { ReactionEvent } from '#ui/chat/chatEvents.wire.ts'
import { surroundings, type ChatUser } from '#ui/chat/records/surroundings.ts'

/** 0 stands for no reaction. */
export const ReactionType = {
  HEART: 1,
  LIKE: 2,
  CELEBRATE: 3,
  APPLAUSE: 4,
  LAUGHING: 5,
  SURPRISED: 6,
  SAD: 7,
  DISLIKE: 8,
} as const
export type ReactionType = (typeof ReactionType)[keyof typeof ReactionType]

const EMOJI = ['❤️', '👍', '🎉', '👏', '😂', '😮', '😔', '👎']

export const getReactionUnicode = (type: number): string => EMOJI[type - 1] ?? ''

export class MessageReaction {
  /** The kind of the latest reaction. */
  reaction_type: number
  my_reaction_type: number
  reaction_count: number

  constructor(info?: ReactionInfo | null) {
    this.reaction_type = info?.reaction_type ?? 0
    this.my_reaction_type = info?.my_reaction_type ?? 0
    this.reaction_count = info?.reaction_count ?? 0
  }
}

/** The summary after one more change. */
export function applyReaction(before: ReactionInfo, change: ReactionEvent): MessageReaction {
  const { reaction_type: type = 0, reaction_status: status } = change
  const isTakenBack = status === ReactionStatus.DELETE
  if (isTakenBack && !type) return new MessageReaction()
  const after = new MessageReaction({ ...before, reaction_type: type })
  if (change.from === surroundings.currentUserId()) after.my_reaction_type = isTakenBack ? 0 : type
  if (status === ReactionStatus.NEW) after.reaction_count++
  if (isTakenBack) after.reaction_count = Math.max(0, after.reaction_count - 1)
  return after
}

export interface ContactMoment {
  contact: ChatUser | undefined
  timestamp: Timestamp
}

const withContacts = (users: UserMoment[]): ContactMoment[] =>
  users.map(({ user_id, timestamp }) => ({ contact: surroundings.userById(user_id), timestamp }))

/** One kind of reaction, and all who chose it. */
export class Reaction {
  reaction_type: number
  users: UserMoment[]

  constructor({ reaction_type, users }: MessageInfoRecord['reacted'][number]) {
    this.reaction_type = reaction_type
    this.users = users
  }

  get usersReacted(): ContactMoment[] {
    return withContacts(this.users)
  }
}

export class MessageInfo {
  seen: UserMoment[]
  delivered: UserMoment[]
  reacted: MessageInfoRecord['reacted']

  constructor({ seen, delivered, reacted }: Partial<MessageInfoRecord> = {}) {
    this.seen = seen ?? []
    this.delivered = delivered ?? []
    this.reacted = reacted ?? []
  }

  get seenList(): ContactMoment[] {
    return withContacts(this.seen)
  }

  get deliveredList(): ContactMoment[] {
    return withContacts(this.delivered)
  }

  get reactedList(): Reaction[] {
    return this.reacted.map((entry) => new Reaction(entry))
  }
}
