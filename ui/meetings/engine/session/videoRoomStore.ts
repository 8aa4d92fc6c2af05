// Whether the room that carries the meeting's pictures can be reached.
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
  state: () => ({ state: VideoRoomStateEnum.NEW as VideoRoomStateEnum }),
})
