// What is stored of meetings that are over: their chat and who was there.

/** Messages on one page of a past meeting's chat, here and at the meeting server. */
export const MEETING_MESSAGES_LIMIT = 50

export interface MeetingHistoryMessage {
  meeting_id: string
  message_id: string
  from: string
  type: string
  /** A date as text; empty when unknown. */
  created_at: string
  body: string
  file_extension: string
  file_name: string
  file_url: string
  file_size: number
}

export interface MeetingHistoryParticipant {
  meeting_id: string
  uuid: string
  name: string
  avatar: string
  role: number
  is_external_ivr: number
  tenant_id: string | number
  extension: string
}
