// What users change about themselves, and what the client proxy then tells everybody.
import type { ProxyEvent, ProxyReply, ProxyRequest } from './cvproxy.wire.ts'
import type { DescribedNumber } from './directory.wire.ts'

export const AccountActions = {
  CHANGE_STATUS: 'change_status',
  SET_DND: 'set_dnd',
  BLOCK_CALLER_ID: 'block_callerid',
  SET_PHONE_NUMBERS: 'set_phone_numbers',
  SET_AVATAR: 'set_avatar',
  RESET_AVATAR: 'reset_avatar',
  ASK_FOR_ATTENTION: 'ue_nudge',
  CLIENTS: 'clients',
} as const

export const AccountEvents = {
  ATTENTION_ASKED: 'event_ue_nudge',
  AVATAR: 'event_avatar',
  DND: 'event_dnd',
  PHONE: 'event_phone',
  CALLER_ID: 'event_callerid',
} as const

export type AccountRequest = ProxyRequest &
  (
    | {
        action: typeof AccountActions.CHANGE_STATUS
        sc: number
        sm: string
        /** In minutes; 0 for a status that stays. */ expiry: number
      }
    | { action: typeof AccountActions.SET_DND; dnd: 0 | 1 }
    /** 0 shows the caller ID, 1 hides it for the next call, 2 for all. */
    | { action: typeof AccountActions.BLOCK_CALLER_ID; state: 0 | 1 | 2 }
    | { action: typeof AccountActions.SET_PHONE_NUMBERS; mobile_phones: DescribedNumber[] }
    /** A picture in Base64, and its file ending. */
    | { action: typeof AccountActions.SET_AVATAR; content: string; format: string }
    | { action: typeof AccountActions.RESET_AVATAR }
    /** Asks a colleague for attention. */
    | { action: typeof AccountActions.ASK_FOR_ATTENTION; extension: string }
  )

/** A colleague asks for attention. */
export interface NudgeEvent extends ProxyEvent {
  event: typeof AccountEvents.ATTENTION_ASKED
  /** The colleague's extension. */
  from: string
}

export interface AvatarEvent extends ProxyEvent {
  event: typeof AccountEvents.AVATAR
  /** The extension whose picture it is. */
  from: string
  /** Empty or missing for somebody without a picture. */
  file_name?: string
}

export interface DndEvent extends ProxyEvent {
  event: typeof AccountEvents.DND
  extension: string
  dnd: 0 | 1
}

/** What an extension's phone does. */
export interface PhoneEvent extends ProxyEvent {
  event: typeof AccountEvents.PHONE
  extension: string
  hint?: number
}

export interface CallerIdStatus {
  /** 1 hides the caller ID in all calls. */
  block?: 0 | 1
  /** 1 hides it in the next call. */
  next?: 0 | 1
}

export interface CallerIdEvent extends ProxyEvent, CallerIdStatus {
  event: typeof AccountEvents.CALLER_ID
}

export interface ClientRecord {
  /** The extension. */
  username: string
  client_type?: string
  client_name?: string
}

/** Who is signed in with which program; comes unasked after a sign-in and at every change. */
export interface ClientsReply extends ProxyReply {
  action: typeof AccountActions.CLIENTS
  clients: ClientRecord[]
}
