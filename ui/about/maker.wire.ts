// What the client says to the maker's own servers: soft brands, usage reports and feedback. Members travel in this order.

export const BRANDING_PATH = 'branding'
export const COUNTER_V2_PATH = '/counter/v2/varnok.json'
export const COUNTER_V3_PATH = '/counter/v3/varnok'
/** The path of feedback: below the feedback server for the full form, below the update server for the simple one. */
export const FEEDBACK_PATH = '/feedback'
/** The folder of tenants' styles on the user's PBX, followed by the tenant's code and the file's name. */
export const TENANT_STYLE_PATH = '/webapp/branding/'

/** Under either type the body is JSON text: that is what the servers read. */
export const ContentType = { FORM: 'application/x-www-form-urlencoded', JSON: 'application/json' } as const
export type ContentType = (typeof ContentType)[keyof typeof ContentType]

export type SoftBrandRecord = Partial<
  Record<'app_name' | 'company_name' | 'company_page' | 'help_page' | 'changelog_link', string>
>

export interface BrandingReply {
  enabled?: boolean
  softbrand?: SoftBrandRecord
}

export interface ReportV2 {
  brand: number
  build: string
  version: string
  commit: ''
  edition: 10
  hash: string
  license: string
  os: string
  device: string
  corvane_version: string
  platform: 5
  cvproxy_api: string
  valid: 1
}

export interface ReportV3 {
  user_id: string
  client_type: 'varnok_electron' | 'varnok_web'
  edition: string
  os: string
  os_friendly: string
  version: string
  corvane_version: string
  cvproxy_api_version: string
  brand: number
  license: string
  tenant: string
  commit: string
}

interface FeedbackUser {
  name: string
  email: string
}

export interface FeedbackMetadataItem {
  name: string
  value: string
}

export const FeedbackType = { BUG: 0, FEATURE: 1 } as const

/** The part "data" of a full submission. */
export interface Feedback {
  type: number
  /** The position in the form's list of products. */
  product: number
  message: string
  location: string
  attention: string
  when: string
  benefit: string
  user: FeedbackUser
  metadata: FeedbackMetadataItem[]
}
