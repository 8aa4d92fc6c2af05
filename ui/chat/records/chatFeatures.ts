// What the chat server allows this user, and how it is set up.
import type { ChatConfigRecord, FeatureFlag } from '#ui/chat/chatEvents.wire.ts'

export const FeatureFlagsEnum = {
  FILE_MESSAGE: 1,
  TEXT_MESSAGE: 2,
  VOICE_MESSAGE: 3,
  REPLY: 4,
  CREATE_GROUP: 5,
  ADD_PARTICIPANT: 6,
  LEAVE_GROUP: 7,
  REMOVE_PARTICIPANT: 8,
  TYPING: 9,
  MUTE_GROUP: 10,
  PIN_SESSION: 11,
  REORDER_PINNED_SESSIONS: 12,
  MARK_AS_UNREAD: 13,
  PIN_MESSAGE: 14,
  RENAME_GROUP: 15,
  ASSIGN_ADMIN: 16,
  DELETE_SESSION: 17,
  DELETE_MESSAGE: 18,
  MESSAGE_INFO: 19,
  MENTION_MESSAGE: 20,
  SHARED_GROUPS: 21,
  MESSAGE_REACTIONS: 22,
  UPDATE_GROUP_ICON: 23,
  TRANSFORM_GROUP: 24,
  THREADS: 25,
} as const

export class ChatFeatures {
  // The switches stand in the order of `FeatureFlagsEnum`, whose ids are their places here.
  fileMessageEnabled = true
  textMessageEnabled = true
  voiceMessageEnabled = true
  replyEnabled = true
  createGroupEnabled = true
  addParticipantEnabled = true
  leaveGroupEnabled = true
  removeParticipantEnabled = true
  typingEnabled = true
  muteGroupEnabled = true
  pinSessionEnabled = true
  reorderPinnedSessionsEnabled = true
  markAsUnreadEnabled = true
  pinMessageEnabled = true
  renameGroupEnabled = true
  assignAdminEnabled = true
  deleteSessionEnabled = true
  deleteMessageEnabled = true
  messageInfoEnabled = true
  mentionMessageEnabled = true
  sharedGroupsEnabled = true
  messageReactionsEnabled = true
  updateGroupIconEnabled = true
  transformGroupEnabled = true
  threadsEnabled = true

  constructor(flags: readonly FeatureFlag[] = []) {
    for (const { id, enabled } of flags) this.setFlag(id, enabled)
    this.handleDependantFeatures()
  }

  setFlag(id: number, enabled: boolean): void {
    const name = Object.keys(this)[id - 1]
    if (name) Object.assign(this, { [name]: enabled })
  }

  handleDependantFeatures(): void {
    if (!this.pinSessionEnabled) this.reorderPinnedSessionsEnabled = false
  }
}

const DEFAULT_MAX_MESSAGES_COUNT = 20

export class ChatConfig {
  version: string
  /** The most messages that one reply holds. */
  maxMessagesCount: number

  constructor({ version = '', max_messages_count: most }: ChatConfigRecord = {}) {
    this.version = version
    this.maxMessagesCount = typeof most === 'number' && most > 0 ? most : DEFAULT_MAX_MESSAGES_COUNT
  }
}
