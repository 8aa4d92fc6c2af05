// What the SMS engine tells its views.
import { Emitter } from '#ui/foundation/emitter.ts'
import type { SMSMessage } from '#ui/sms/records/sms.ts'
import type { SmsContactInfoEntry, SMSEvents, SMSMessageStatus } from '#ui/sms/sms.wire.ts'

export const SMSEventsInternal = {
  SESSION_OPENED: 'sms_session_opened',
  MESSAGES_FETCHED: 'sms_messages_fetched',
  MESSAGES_UPDATED: 'sms_messages_updated',
  MESSAGE_SUBMITTED: 'sms_message_submitted',
  /** This name also serves as the `actionid` of a request for older messages. */
  FETCH_MORE_MESSAGES_IN_SESSION: 'fetch_more_messages_in_session',
  MESSAGES_FULLY_SYNCED: 'messages_fully_synced',
  CONVERSATION_CONTACT_UPDATED: 'sms_conversation_contact_updated',
  CONVERSATION_CONTACT_UPDATE_FAILED: 'sms_conversation_contact_update_failed',
} as const

export interface SmsApiEvents {
  [SMSEvents.MESSAGE_RECEIVED]: [message: SMSMessage]
  /** Sent by any client of those who share the number, this one included. */
  [SMSEvents.MESSAGE_SENT]: [message: SMSMessage]
  [SMSEvents.MESSAGES_DELETED]: [message: SMSMessage]
  [SMSEvents.MESSAGE_STATUS_CHANGED]: [uid: string, status: SMSMessageStatus]
  /** The user has opened the conversation. It may have been open already. */
  [SMSEventsInternal.SESSION_OPENED]: [sessionId: string]
  /** One of these two ends every synchronisation, also one that failed. */
  [SMSEventsInternal.MESSAGES_FETCHED]: [sessionId: string]
  [SMSEventsInternal.MESSAGES_UPDATED]: [sessionId: string]
  /** The user has sent a message: it is on its way, or its files could not be uploaded. */
  [SMSEventsInternal.MESSAGE_SUBMITTED]: [message: SMSMessage]
  /**
   * Older messages, the newest first. The message from which they were asked may be among them. The list is empty when
   * the request has failed.
   */
  [SMSEventsInternal.FETCH_MORE_MESSAGES_IN_SESSION]: [messages: SMSMessage[], sessionId: string]
  [SMSEventsInternal.MESSAGES_FULLY_SYNCED]: [sessionId: string]
  [SMSEventsInternal.CONVERSATION_CONTACT_UPDATED]: [
    change: {
      sessionId: string
      contactInfo: SmsContactInfoEntry[]
      source: string
      providerId: string
      actionId?: string
    },
  ]
  [SMSEventsInternal.CONVERSATION_CONTACT_UPDATE_FAILED]: [
    refusal: { sessionId: string; errorCode?: number; actionId?: string },
  ]
}

export const emitter = new Emitter<SmsApiEvents>()
