// The PBX's extension directory as the client proxy sends it.
import type { ProxyReply } from './cvproxy.wire.ts'

/** A number and its description, as the one member of a record. */
export type DescribedNumber = Record<string, string>

export interface ExtensionRecord {
  user_id: string
  name: string
  extension: string
  email: string
  /** A file name under `/avatars/` of the PBX, or empty. */
  avatar: string
  title: string
  departments: string[]
  location: string
  /** The phone's do-not-disturb. */
  dnd: 0 | 1
  mobile_phones: DescribedNumber[]
  sms_did?: string
  sms_numbers?: { number: string; label: string }[]
  protocol: string
  videosupport: boolean
  voicemail: boolean
  suspend: boolean
  show_in_app: boolean
}

/** Somebody who left; the chats with them stay. */
export interface ArchivedUserRecord {
  user_id: string
  name: string
  avatar: string
}

export interface ExtensionsReply extends ProxyReply {
  action: 'extensions'
  extensions: ExtensionRecord[]
  archived: ArchivedUserRecord[]
}

export interface DepartmentsReply extends ProxyReply {
  action: 'cmd_departments'
  departments: string[]
}

export interface DepartmentRecord {
  id: string
  name: string
}

export interface DepartmentRecordsReply extends ProxyReply {
  action: 'cmd_departments_v2'
  departments: DepartmentRecord[]
}
