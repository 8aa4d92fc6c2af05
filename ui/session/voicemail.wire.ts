// Voicemail as the client proxy lists and sends it.
import type { ProxyReply, ProxyRequest } from './cvproxy.wire.ts'

export type VoicemailFolder = 'urgent' | 'new' | 'old'

export interface VoicemailRecord {
  callerid: string
  /** In seconds. */
  duration: number
  file_name: string
  /** In seconds since the epoch. */
  timestamp: number
}

/** Comes unasked after a sign-in, and after every change. */
export interface VoicemailsReply extends ProxyReply {
  action: 'voicemails'
  new: VoicemailRecord[]
  old: VoicemailRecord[]
  urgent?: VoicemailRecord[]
}

export interface VoicemailRequest extends ProxyRequest {
  action: 'get_voicemail' | 'delete_voicemail' | 'move_voicemail'
  file_name: string
  folder: VoicemailFolder
  to_folder?: VoicemailFolder
}

export interface VoicemailReply extends ProxyReply {
  action: 'get_voicemail'
  /** In Base64. */
  content: string
  /** As a file's ending, with its dot. */
  format: string
  file_name: string
}
