// The SMS records that are kept in the local store.

/** How many older messages are read at once. */
export const SMS_FETCH_MORE_MESSAGES_LIMIT = 30

export interface SMSMessage {
  uid: string
  session_id: string
  /** Nanoseconds since 1970. */
  timestamp: bigint
  status?: number
  type?: string
  message?: string
  files?: unknown[]
  deleted?: boolean
  inbound?: boolean
  from_number?: string
  to_number?: string
  sender_user_id?: string
}

/** Stored whole: fields that are not named here come back too. */
export interface SMSConversation {
  id: string
  [field: string]: unknown
}
