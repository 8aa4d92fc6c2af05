// Who is there: the presence records of the client proxy, with their short keys.
import { PresenceStatus } from '#host/types/presence.ts'
import type { ProxyEvent, ProxyReply } from './cvproxy.wire.ts'

export { PresenceStatus }

/** The list of everybody's presence, and the event that tells of one. */
export const PresenceFrames = { LIST: 'presence', CHANGE: 'event_presence' } as const

/** A status that a user can choose. */
export interface StatusRecord {
  /** 0 available, 1 busy, 2 do not disturb, 3 away. */
  sc: number
  /** The status text; empty for the code's own. */
  sm: string
}

export interface PresenceRecord extends StatusRecord {
  /** The extension that this is about. */
  ex: string
  /** 0 never signed in, 1 signed in, else when last seen, in seconds since the epoch. */
  os: number
  /** The desktop program: 0 not signed in, 1 active, else since when away, in seconds since the epoch. */
  ds: number
  /** The mobile app: above 0 when signed in. */
  ms: number
  /** The browser edition: above 0 when signed in. */
  ws: number
  /** The icon to show. */
  si: PresenceStatus
  ringing?: boolean
}

/** Comes unasked among the replies to "init". */
export interface PresenceReply extends ProxyReply {
  action: typeof PresenceFrames.LIST
  extensions: PresenceRecord[]
  /** The statuses that the user's status menu offers. */
  statuses: StatusRecord[]
  /** When the user's own status ends, in seconds since the epoch; 0 or missing when it doesn't. */
  my_expiry?: number
}

/** One extension's presence has changed; the record always has all its keys. */
export interface PresenceEvent extends ProxyEvent {
  event: typeof PresenceFrames.CHANGE
  info: PresenceRecord
  /** Only in events about the user's own extension. */
  my_expiry?: number
}
