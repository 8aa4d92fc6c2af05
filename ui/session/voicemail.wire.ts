// Voicemail as the client proxy lists and sends it.
import type { ProxyReply, ProxyRequest } from './cvproxy.wire.ts'

export const VoicemailActions = {
  LISTS: 'voicemails',
  GET: 'get_voicemail',
  MOVE: 'move_voicemail',
  DELETE: 'delete_voicemail',
} as const

export type VoicemailFolder = 'urgent' | 'new' | 'old'

export interface VoicemailRecord {
  /** Empty or missing where the caller has withheld it. */
  callerid?: string
  /** In seconds. */
  duration: number
  file_name: string
  /** In seconds since the epoch. */
  timestamp: number
}

/** Comes unasked after a sign-in, and after every change. */
export interface VoicemailsReply extends ProxyReply {
  action: typeof VoicemailActions.LISTS
  new: VoicemailRecord[]
  old: VoicemailRecord[]
  urgent?: VoicemailRecord[]
}

export interface VoicemailRequest extends ProxyRequest {
  action: typeof VoicemailActions.GET | typeof VoicemailActions.MOVE | typeof VoicemailActions.DELETE
  file_name: string
  folder: VoicemailFolder
  to_folder?: VoicemailFolder
}

export interface VoicemailReply extends ProxyReply {
  action: typeof VoicemailActions.GET
  /** In Base64. */
  content: string
  /** As a file's ending, with its dot. */
  format?: string
  file_name: string
}
