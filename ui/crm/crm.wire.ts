// The PBX's service for CRMs: where it answers, and the records that travel.
import type { OmniChannel } from '#ui/session/omniChannel.wire.ts'

/** On the web server, the place of the logos and sign-in pages. */
export const CRM_PATH = '/crm'
export const ICONS_PATH = '/icons'

/** The service's path below the REST API's root. */
export const crmServicePath = (tenant: string): string => `/${tenant}${CRM_PATH}/`

/** What the service has below its path: the list of CRMs, and below each one's id the rest. */
export const CrmResource = {
  INTEGRATIONS: 'integrations',
  STATUS: 'status',
  LOGIN: 'login',
  LOGOUT: 'logout',
  DESCRIBE: 'describe',
  LINK: 'link',
  SEARCH: 'search',
  ASSOCIATIONS: 'associations',
  /** Followed by the type of record. */
  OBJECTS: 'objects',
} as const

/** The ways to sign in on the CRM's own page. */
export const URL_AUTH_METHODS: readonly string[] = ['oauth2', 'proprietary-oauth2']
/** The ways to sign in with a user name and a password. */
export const CREDENTIAL_AUTH_METHODS: readonly string[] = [
  'basic-auth',
  'proprietary-basic-auth',
  'oauth2-private',
  'jsonrpc',
]

/** A CRM that the administrator has connected. */
export interface Integration {
  id: string
  name: string
  auth_method: string
}

export interface AuthStatusResponse {
  authorized: boolean
}

export interface CRMLoginCredentials {
  username: string
  password: string
}

/** The `error` of a refused sign-in, and of whatever is asked without one. */
export const CrmAuthErrorCode = {
  UNAUTHORIZED_USER: 'unauthorized_user',
  INTERNAL_ERROR: 'internal_error',
  UNEXPECTED_PROVIDER_RESPONSE: 'unexpected_provider_response',
} as const

export interface PicklistItem {
  id: string
  /** The text that is shown. */
  value: string
}

export interface ObjectField {
  id: string
  label: string
  /** "string", "integer", "float", "bool", "timestamp", "to_one", "to_many", "list", "array_labeled_list"; a CRM may have more. */
  type: string
  /** What it means: "email", "phone", "first_name", "middle_name", "last_name", "title", "other". */
  logic_type: string
  /** "text", "textarea" or "list". */
  edit_type: string
  visibility: { view: boolean; create: boolean; edit: boolean; required: boolean }
  /** Under which names the value of a reference has the other record's id and title. */
  relation?: { fields: { id: string; value: string } }
  list?: { items: PicklistItem[]; default?: PicklistItem; multiselect: boolean }
}

/** A type of record, such as "contact" or "lead". */
export interface DataModel {
  id: string
  label: string
  fields: ObjectField[]
}

/** One of several numbers or addresses of a record; the label is an item of the field's picklist. */
export interface LabeledValue {
  label: string
  value: string
}

/** An id names a record only together with its type. */
export interface ObjectReference {
  id: string
  type: string
}

export interface SearchResult extends ObjectReference {
  title: string
  emails: string[]
  phones: string[]
  last_modified_timestamp: number
  /** The record is only suggested for the conversation, not linked to it. */
  unlinked: boolean
}

export type SearchBy = 'names' | 'emails' | 'phones'

export interface SearchAssociationResponse {
  id: string
  title: string
}

export interface GetLinkRequestData {
  /** Whom the conversation is with, as its channel says it: a number, an address, a name. */
  customer_id: string
  conversation_id: string
  channel: OmniChannel
}

export interface SetLinkRequestData extends GetLinkRequestData {
  object: ObjectReference
}

/** One object that isn't `unlinked` is the conversation's record; otherwise the objects are suggestions. */
export interface GetLinkResponse {
  conversation_id: string
  provider_id: string
  customer_id: string
  objects: SearchResult[]
}

/** A record's values by field id, and as `record_url` its address in the CRM. */
export type ObjectData = Record<string, unknown>
export type CreateObjectPayload = Record<string, unknown>
export type EditObjectPayload = Record<string, unknown>
export type CreateObjectResponse = ObjectReference
export type EditObjectResponse = ObjectReference
