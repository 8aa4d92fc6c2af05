// What the chat server keeps. People are user ids, times are nanoseconds of one clock that only rises.
import type { MessageBody } from '#ui/chat/chat.wire.ts'
import type { StoredFile } from '#ui/files/fileService.wire.ts'

export interface Post {
  id: string
  time: bigint
  /** When its text, reactions, receipts or thread last changed. */
  modified?: bigint
  /** The writer's user id; empty for an event. */
  from: string
  type: string
  content: string
  event?: MessageBody
  replyTo?: string
  mentions?: string[]
  edited?: bigint
  deleted?: true
  /** Those who have deleted it for themselves. */
  deletedFor?: string[]
  /** The user ids of those who alone see an event. */
  audience?: string[]
  /** Oldest first. */
  reactions?: { userId: string; type: number; time: bigint }[]
}

/** Up to which time somebody has received or seen the posts of a list, and when that was noted. */
export interface Mark {
  upTo: bigint
  at: bigint
}

/** The main list of a chat, or a thread. */
export interface Timeline {
  /** Oldest first. */
  posts: Post[]
  delivered: Map<string, Mark>
  seen: Map<string, Mark>
  modified: bigint
}

export interface ChatThread extends Timeline {
  root: Post
  name: string
  origin: string
  muted: Map<string, boolean>
}

export interface Group {
  name: string
  /** The administrator's user id; empty once they have left. */
  admin: string
  isShared: boolean
  icon: string
  /** When the members last changed. */
  membersChanged: bigint
}

export interface Member {
  joined: bigint
  /** When the member deleted the chat: nothing before it shows again. */
  cleared: bigint
  /** Whatever a client has of the chat from before this time is out of date. */
  reset: bigint
  /** Whether the chat is among the member's sessions. */
  isListed: boolean
  /** When the member left, and the group as it was then. */
  left?: { time: bigint; group: Group }
  muted: boolean
  pinned: bigint
  markedUnread: boolean
}

export interface Chat extends Timeline {
  id: string
  group?: Group
  members: Map<string, Member>
  /** The threads, by the id of the message under which each stands. */
  threads: Map<string, ChatThread>
  deletedThreads: Map<string, bigint>
  pin?: { post: Post; by: string; time: bigint }
}

interface KeptFile {
  record: StoredFile
  /** An upload's bytes, or the name of a demo file. Absent once the file is deleted. */
  source?: Uint8Array<ArrayBuffer> | string
}

export interface ChatData {
  /** The last time that was given out. */
  clock: bigint
  chats: Map<string, Chat>
  files: Map<string, KeptFile>
}

export const noChats = (): ChatData => ({ clock: 0n, chats: new Map(), files: new Map() })

export const newTimeline = (modified: bigint): Timeline => ({
  posts: [],
  delivered: new Map(),
  seen: new Map(),
  modified,
})

export const newMember = (fields: Partial<Member> = {}): Member => ({
  joined: 0n,
  cleared: 0n,
  reset: 0n,
  isListed: true,
  muted: false,
  pinned: 0n,
  markedUnread: false,
  ...fields,
})

export const newChat = (id: string, time: bigint): Chat => ({
  ...newTimeline(time),
  id,
  members: new Map(),
  threads: new Map(),
  deletedThreads: new Map(),
})
