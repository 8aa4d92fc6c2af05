// What the PBX's metrics API tells of ring groups and queues. Times are seconds; moments are seconds since the epoch.

/**
 * The paths, each of which follows the tenant's code. A group or queue is asked for by its name; without one the answer
 * is about all.
 */
export const MetricsPath = {
  ERGS: '/v2/ergs/state',
  ERG_CALLS: '/v2/ergs/calls/state',
  ERG_MEMBERS: '/v2/ergs/members/state',
  ERG_DAY: '/v2/ergs/calls/stats',
  MEMBERS_DAY: '/v2/ergs/members/stats',
  QUEUES: '/v2/queues/state',
  QUEUE_DAY: '/v2/queues/calls/stats',
} as const

/** Who asks: the claims of the access token as base64 of JSON, with `extid` and `uuid` in place of `ext_id` and `ext_uuid`. */
export const IDENTITY_HEADER = 'X-User-Identity'

/** The `aggregate` of all statistics: since midnight. */
export const DAILY = 'daily'

/** The present state of one group or queue, or of all that the user sees. */
export interface RealtimeStatsResponse {
  waiting_calls: number
  members: {
    logged_in: number
    on_call: number
    idle: number
    /** Only the answer about ring groups has this. */
    online?: number
    /** Only the answer about queues has this. */
    paused?: number
  }
}

export type ErgCallStatus = 'waiting' | 'active'

export interface ErgCallRecord {
  /** The ring group's name. */
  queue_name: string
  channel_id: string
  /** The member on the call; may be empty. */
  agent_name: string
  caller_number: string
  /** May be empty. */
  caller_name: string
  status: ErgCallStatus
  entry_time: number
  /** 0 until somebody answers. */
  answered_time: number
}

export interface ErgsResponse {
  calls: ErgCallRecord[]
}

export const MemberEndpointStatus = { OFFLINE: 0, IDLE: 1, ON_CALL: 2, RINGING: 3 } as const
export type MemberEndpointStatus = (typeof MemberEndpointStatus)[keyof typeof MemberEndpointStatus]

export interface ErgMemberRecord {
  name: string
  /** The extension. */
  number: string
  endpoint_status: MemberEndpointStatus
  in_status_since: number
  /** By the ring group's number. */
  queue_status: Record<string, ErgMembershipRecord>
}

export interface ErgMembershipRecord {
  queue_name: string
  /** The member has logged in to the group. */
  dynamic: boolean
  state_since: number
}

/** By extension. */
export type ErgMembersResponse = Record<string, ErgMemberRecord>

/** The figures of the calls that have ended today. */
export interface DailyStatsResponse {
  completed: number
  answered: number
  abandoned: number
  average_wait_time: number
  average_talk_time: number
}

export interface MemberStatsResponse {
  members_calls: { ext: string; answered_calls: number; unanswered_calls: number }[]
}

/** What each path answers with. */
export interface MetricsAnswers {
  [MetricsPath.ERGS]: RealtimeStatsResponse
  [MetricsPath.ERG_CALLS]: ErgsResponse
  [MetricsPath.ERG_MEMBERS]: ErgMembersResponse
  [MetricsPath.ERG_DAY]: DailyStatsResponse
  [MetricsPath.MEMBERS_DAY]: MemberStatsResponse
  [MetricsPath.QUEUES]: RealtimeStatsResponse
  [MetricsPath.QUEUE_DAY]: DailyStatsResponse
}
