// The chat of the meeting that the user is in. Who has written is looked up when it is shown: names come later than words.
import { defineStore } from 'pinia'
import type { FileStatus } from '#ui/foundation/values/fileStatus.ts'

export interface MeetingChatMessage {
  readonly id: string
  /** The participant who wrote it. */
  readonly from: string
  /** In milliseconds since the epoch. */
  readonly timestamp: number
  readonly body: string
  file?: MeetingChatFile
}

export interface MeetingChatFile {
  readonly name: string
  /** In bytes; 0 while unknown. */
  size: number
  /** The MIME type; empty until the server was asked. */
  type: string
  /** Checked: https, without credentials. */
  url: string
  /** Where an own file goes. */
  uploadUrl?: string
  /** While it is here: an own file until it is there, and one that was downloaded. */
  content?: Blob | undefined
  /** What the meeting's server has for a picture, checked. */
  picture?: Blob | undefined
  status: FileStatus
  /** In percent. */
  progress: number
}

export interface MeetingReaction {
  readonly id: string
  readonly name: string
  readonly from: string
}

export const useMeetingChatStore = defineStore('meetingChat', {
  ends: 'user',
  state: () => ({
    isConnected: false,
    messages: [] as MeetingChatMessage[],
    /** The user's own texts that the room hasn't repeated yet. */
    onTheirWay: [] as MeetingChatMessage[],
    /** Those that show right now. */
    reactions: [] as MeetingReaction[],
    readMessages: 0,
    /** The user has just opened the panel, to write. */
    takesFocus: false,
  }),
  getters: {
    unreadMessages: ({ messages, readMessages }) => Math.max(0, messages.length - readMessages),
  },
})
