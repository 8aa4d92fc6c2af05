// What travels on the session's emitter: the commands that the rest of the page raises, and the events that it hears.
import { Emitter } from '#ui/foundation/emitter.ts'
import type { ConferenceRecord } from '#ui/session/calls.wire.ts'
import type { DescribedNumber } from '#ui/session/directory.wire.ts'
import type { LoginReplyRecord } from '#ui/session/login.wire.ts'
import type { StatusRecord } from '#ui/session/presence.wire.ts'
import type { VoicemailFolder, VoicemailReply } from '#ui/session/voicemail.wire.ts'

export interface CallOptions {
  muted?: boolean
}

export interface ParkedCall {
  callId: string
  /** The place's number. */
  parkingLot: string
  tenantCode?: string
}

/** Whoever takes part in a conference: contacts, of which only the extension counts. */
export type Participants = readonly { extension: string }[]

export const RecordCommand = { STOP: 0, START: 1, PAUSE: 2, RESUME: 3 } as const
export type RecordCommand = (typeof RecordCommand)[keyof typeof RecordCommand]

/** Raise one with `CvproxyManager.emitter.emit('make-call', '102')`. */
export interface CvproxyCommands {
  'send-msg': [message: ChatMessage]
  'change-avatar': [picture: string, fileExtension: string]
  'reset-avatar': []
  /** Ends the session at the PBX. */
  logoff: []
  /** Offers to wait when the callee is busy. */
  'make-call': [number: string, options?: CallOptions]
  'call-anyway': [number: string]
  /** `from` is "softphone", "deskphone", "mobile-app" or one of the user's own numbers. */
  'make-call-from': [from: string, number: string]
  'call-hangup': [uid: string]
  'call-park': [call: ParkedCall]
  'call-park-default-lot': [call: Pick<ParkedCall, 'callId'>]
  'transfer-blind': [uid: string, number: string]
  'transfer-attended': [uid: string, number: string]
  'transfer-attended-cancel': [uid: string]
  'call-record': [uid: string, command: RecordCommand]
  'send-dtmf': [uid: string, digit: string]
  'conf-start': [conference: Pick<ConferenceRecord, 'number'>, participants: Participants]
  'conf-dyn-start': [participants: Participants, number?: string]
  'conf-dyn-join': [conference: Pick<ConferenceRecord, 'uid'>, participants: Participants]
  'add-into-call': [uid: string, numbers: string | readonly string[]]
  'participant-kick': [conferenceUid: string, participantUid: string]
  'participant-mute': [conferenceUid: string, participantUid: string, isMuted: boolean]
  'bg-job-cancel': [id: string]
  'move-voicemail': [fileName: string, from: VoicemailFolder, to: VoicemailFolder]
  'delete-voicemail': [fileName: string, from: VoicemailFolder]
  'get-voicemail': [fileName: string, from: VoicemailFolder, actionid: string]
  /** The phone's do-not-disturb. */
  dnd: [isOn: 0 | 1]
  /** 0 shows the caller ID, 1 hides it for the next call, 2 for all. */
  'block-callerid': [state: 0 | 1 | 2]
  'set-phone-numbers': [numbers: DescribedNumber[], actionid: string]
  /** `expiry` in minutes; 0 for a status that stays. */
  'change-status': [status: StatusRecord, expiry?: number]
  /** Asks a colleague for attention. */
  'ue-nudge': [extension: string]
}

export interface ChatMessage {
  session_id: string
  msg_id: string
  msg_type: string
  body: string
  reply_msg_id?: string
}

/** A login that the proxy has accepted: signed in, a second factor to give, or an edition to choose. */
export type AcceptedLogin =
  | (Partial<LoginReplyRecord> & { editionsOnly: false })
  | { editions: string; editionsOnly: true; autoSelectedEdition?: number }

export interface CvproxyEvents {
  'LOGIN_STATE.NONCE_FETCHED': [nonce: string]
  'LOGIN_STATE.AUTH_SUCCESS': [reply: AcceptedLogin]
  'LOGIN_STATE.2FA_VERIFIED': []
  /** The proxy refused the login. The message is the PBX's own and may be empty. */
  'auth-err': [code: number, message: string]
  'sso-auth-err': [code: number, message: string]
  'verification-error': [code: number]
  /** The reason for which an earlier login was refused no longer holds. */
  'clear-auth-err': []
  /** The text of a frame, after it was handed on. */
  'recv-msg': [text: string]
  /** The local call record has changed. */
  'call-history-updated': []
  'missed-calls-notification': []
  /** `actionid` is the `cdr_uid` that was asked about. */
  'got-call-metadata': [reply: { actionid?: string; metadata: { notes?: string; subject?: string } }]
  /** 1 for success, here and below. */
  'got-call-subject-update-response': [result: number]
  'got-call-notes-update-response': [result: number]
  'got-disposition-response': [result: number]
  /** Without a file when the PBX has refused. */
  'got-voicemail': [actionid: string, file?: VoicemailReply]
}

export const emitter = new Emitter<CvproxyEvents & CvproxyCommands>()
