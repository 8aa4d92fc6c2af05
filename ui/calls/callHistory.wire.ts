// The call history that the PBX keeps for each user.
import type { CallField, CallNews } from '#ui/session/calls.wire.ts'
import type { ProxyEvent, ProxyReply, ProxyRequest } from '#ui/session/cvproxy.wire.ts'

export const CallDirection = { INCOMING: 0, OUTGOING: 1, MISSED: 2 } as const
export type CallDirection = (typeof CallDirection)[keyof typeof CallDirection]

export const CallHistoryCallType = {
  REGULAR: 0,
  /** A conference room of the PBX. */
  STATIC_CONF: 1,
  /** An instant conference. */
  DYNAMIC_CONF: 2,
} as const
export type CallHistoryCallType = (typeof CallHistoryCallType)[keyof typeof CallHistoryCallType]

/** The PBX's contact book, or a CRM. */
export const ContactSource = { PLM: 'plm', CRM: 'crm' } as const

/** The contact that the PBX found for the other party. */
export interface CallContactRecord {
  id?: string
  /** A `ContactSource`. */
  source?: string
  name?: string
  /** The kind of record in the CRM. */
  type?: string
  /** The id of the CRM's integration. */
  provider_id?: string
  [field: string]: unknown
}

export interface CallRecord {
  id: string
  remoteNumber: string
  remoteName: string
  /** Seconds. */
  duration: number
  /** When the call started, in seconds since 1970. */
  timestamp: number
  direction: CallDirection
  type: CallHistoryCallType
  contact_info?: CallContactRecord
}

export interface CallHistoryRequest extends ProxyRequest {
  action: 'cmd_get_call_history'
  /** The `sync_timestamp` of the last reply; 0 for everything. */
  last_fetch: number
  limit: number
}

export interface CallHistoryReply extends ProxyReply {
  action: 'cmd_get_call_history'
  /** The calls that are new or changed since `last_fetch`. */
  calls: CallRecord[]
  missed_calls_count: number
  /** Calls up to this second were deleted; 0 for none. */
  last_deleted: number
  sync_timestamp: number
}

/** The user has seen the missed calls. */
export interface CallHistorySeenRequest extends ProxyRequest {
  action: 'cmd_call_history_seen'
}

export interface ClearCallHistoryRequest extends ProxyRequest {
  action: 'cmd_clear_call_history'
}

/** A call of the user has ended, on whichever device. */
export interface CallHistoryEvent extends ProxyEvent {
  event: typeof CallNews.HISTORY
  [CallField.ENTRY]: CallRecord
}

export interface MissedCallsEvent extends ProxyEvent {
  event: typeof CallNews.MISSED_CALLS
  missed_calls_count: number
}
