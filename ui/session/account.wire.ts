// What users change about themselves, and what the client proxy then tells everybody.
import type { ProxyEvent, ProxyReply, ProxyRequest } from './cvproxy.wire.ts'
import type { DescribedNumber } from './directory.wire.ts'

export type AccountRequest = ProxyRequest &
  (
    | {
        action: 'change_status'
        sc: number
        sm: string
        /** In minutes; 0 for a status that stays. */ expiry: number
      }
    | { action: 'set_dnd'; dnd: 0 | 1 }
    /** 0 shows the caller ID, 1 hides it for the next call, 2 for all. */
    | { action: 'block_callerid'; state: 0 | 1 | 2 }
    | { action: 'set_phone_numbers'; mobile_phones: DescribedNumber[] }
    /** A picture in Base64, and its file ending. */
    | { action: 'set_avatar'; content: string; format: string }
    | { action: 'reset_avatar' }
    /** Asks a colleague for attention. */
    | { action: 'ue_nudge'; extension: string }
  )

/** A colleague asks for attention. */
export interface NudgeEvent extends ProxyEvent {
  event: 'event_ue_nudge'
  /** The colleague's extension. */
  from: string
}

export interface AvatarEvent extends ProxyEvent {
  event: 'event_avatar'
  /** Whose it is: an extension. */
  from: string
  /** Empty for somebody without a picture. */
  file_name: string
}

export interface DndEvent extends ProxyEvent {
  event: 'event_dnd'
  extension: string
  dnd: 0 | 1
}

/** What an extension's phone does. */
export interface PhoneEvent extends ProxyEvent {
  event: 'event_phone'
  extension: string
  hint: number
}

export interface CallerIdStatus {
  /** 1 hides the caller ID in all calls. */
  block: 0 | 1
  /** 1 hides it in the next call. */
  next: 0 | 1
}

export interface CallerIdEvent extends ProxyEvent, CallerIdStatus {
  event: 'event_callerid'
}

export interface ClientRecord {
  /** The extension. */
  username: string
  client_type: string
  client_name: string
}

/** Who is signed in with which program; comes unasked after a sign-in and at every change. */
export interface ClientsReply extends ProxyReply {
  action: 'clients'
  clients: ClientRecord[]
}
