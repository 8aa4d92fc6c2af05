// The chat of the meeting that the user is in. Messages name their sender only by uuid, since people's names can come
// later than their messages.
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
  /** The MIME type; empty until the server was asked for it. */
  type: string
  /** An https address without credentials, which was checked. */
  url: string
  /** The address to which the user's own file is uploaded. */
  uploadUrl?: string
  /** The file itself, while the page has it: an own file until it is uploaded, and one that was downloaded. */
  content?: Blob | undefined
  /** The picture that the meeting's server has for this address, checked. */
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
    /** The reactions that show right now. */
    reactions: [] as MeetingReaction[],
    readMessages: 0,
    /** Whether the user has just opened the panel, whose text box then takes the focus. */
    takesFocus: false,
  }),
  getters: {
    unreadMessages: ({ messages, readMessages }) => Math.max(0, messages.length - readMessages),
  },
})
