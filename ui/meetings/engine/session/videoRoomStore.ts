// The state of the room that carries the meeting's pictures, and which of them the user sees.
import { defineStore } from 'pinia'

export const VideoRoomStateEnum = {
  NEW: 'new',
  CONNECTING: 'connecting',
  CONNECTED: 'connected',
  CLOSED: 'closed',
} as const
export type VideoRoomStateEnum = (typeof VideoRoomStateEnum)[keyof typeof VideoRoomStateEnum]

export const useVideoRoomStore = defineStore('video', {
  ends: 'user',
  state: () => ({
    state: VideoRoomStateEnum.NEW as VideoRoomStateEnum,
    /** The uuids of those whose pictures are in view. Other pictures aren't received. */
    shown: [] as readonly string[],
  }),
})
