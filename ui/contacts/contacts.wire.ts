// The PBX's book of external contacts, as its REST API speaks of it.
import type { OmniChannel } from '#ui/session/omniChannel.wire.ts'

/** The end of the address of the contact book; the tenant's code stands before it. */
export const CONTACTS_PATH = '/v2/contacts'
/** Stands in place of a tenant's code on a PBX without tenants. */
export const DEFAULT_TENANT = 'default'

type ValueOf<Members> = Members[keyof Members]

export const PhoneType = { MOBILE: 'mobile', HOME: 'home', WORK: 'work', FAX: 'fax', OTHER: 'other' } as const
export type PhoneType = ValueOf<typeof PhoneType>

export const EmailType = { PRIVATE: 'private', BUSINESS: 'business', OTHER: 'other' } as const
export type EmailType = ValueOf<typeof EmailType>

export const PersonType = { CUSTOMER: 'customer', LEAD: 'lead' } as const
export type PersonType = ValueOf<typeof PersonType>

/** Who sees a contact: everybody, its owner, or the members of its departments. */
export const ContactType = {
  GLOBAL: 'global',
  PRIVATE: 'private',
  DEPARTMENT: 'department',
  UNKNOWN: 'unknown',
} as const
export type ContactType = ValueOf<typeof ContactType>

/** To which contacts a list is narrowed. `ALL` is never sent: it stands for a request without a scope. */
export const ContactScope = {
  GLOBAL: 'global',
  PRIVATE: 'private',
  DEPARTMENT: 'department',
  ALL: 'all',
} as const
export type ContactScope = ValueOf<typeof ContactScope>

/** The fields of a contact that users fill in. */
export interface ContactFields {
  type: PersonType
  first_name: string
  last_name: string
  scope: ContactType
  company: string
  fb_user_id: string
  /** The numbers, as somebody has entered them. */
  phones: { number: string; label: PhoneType }[]
  emails: { email: string; label: EmailType }[]
  notes: string
  /** Sent with the scope "department" only. */
  department_ids?: string[]
}

export interface ExternalContact extends ContactFields {
  id: string
  department_ids: string[]
  /** What the signed-in user may do with the contact. */
  permissions?: { edit: boolean; delete: boolean; scopeChange: boolean; merge: boolean }
  contact_owner_name: string
  updated_by: string
  /** In seconds since the epoch. */
  updated_date_time: number
  created_by?: string
  created_by_name?: string
  source?: string | null
  external_id?: string | null
}

export interface ExternalContactsResponse {
  contacts: ExternalContact[]
  has_more: boolean
}

export type SearchedField = 'phone' | 'email' | 'facebook_id'

export interface MergeRequest {
  /** The contact that stays, as it will be after the merge. */
  contact: ContactFields & { id: string }
  merged_from: string[]
}

export interface ScopeRights {
  create: boolean
  /** Whether the user may import files. */
  csv: boolean
}

export interface ContactsConfigResponse {
  global: ScopeRights
  private: ScopeRights
  /** The user's own departments. */
  department: { id: string; permissions: ScopeRights }[]
}

/** A conversation of the contact centre, and the customer in it. */
export interface LinkedConversation {
  conversation_id: string
  customer_id: string
  channel: OmniChannel
}

export interface ContactLink extends LinkedConversation {
  contact_id: string
}

export interface ContactLinkSummary {
  customer_id: string
  conversation_id: string
  objects: { contact_id: string | null; unlinked: boolean }[]
}

interface ContactActivity {
  conversation_id: string
  channel: OmniChannel
  date: number
  subject?: string
  duration?: number
  closed_time?: number
  description?: string
  agent_id?: string
  agent_name?: string
  direction?: string
  answered?: boolean
  ext?: string
  queue_id?: string
  queue_name?: string
  has_recording?: boolean
}

export interface ContactActivitiesResponse {
  activities: ContactActivity[]
  has_more: boolean
}

export interface CsvTemplateResponse {
  headers: string[]
  /** The notes as HTML. */
  notes: string
}

export interface UploadCsvResponse {
  /** The id of the new job. */
  id: number
  /** How many records the file has. */
  total: number
}

export const RemoteCsvJobStatusEnum = {
  COMPLETED: 'completed',
  FAILED: 'failed',
  IN_PROGRESS: 'in_progress',
  CANCELLED: 'cancelled',
} as const
export type RemoteCsvJobStatusEnum = ValueOf<typeof RemoteCsvJobStatusEnum>

export interface CsvJobRecord {
  id: number
  status: RemoteCsvJobStatusEnum
  total: number
  /** The records that are done; each of them was added, updated or has failed. */
  completed: number
  added: number
  updated: number
  failed: number
  /** In milliseconds since the epoch; 0 while it runs. */
  finished_at: number
  file_name: string
  creator_id: string
  scope: string
}

export interface CsvJobsResponse {
  jobs: CsvJobRecord[]
  has_more?: boolean
}
