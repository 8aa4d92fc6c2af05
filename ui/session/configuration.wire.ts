// What the client proxy tells about the PBX's configuration and abilities.
import type { CallerIdStatus } from './account.wire.ts'
import type { ProxyReply } from './cvproxy.wire.ts'

/** Of the configuration's fields those that switch something on with "1" and off with "0". */
export const ConfigurationSwitch = {
  CHAT: 'chat_enabled',
  ERG_DASHBOARDS: 'erg_dashboards_enabled',
  QUEUE_WALLBOARD: 'queue_wallboard_enabled',
} as const

/** Services that the PBX enables for single accounts. */
export const EnhancedService = {
  INSTANT_RECORDING: 'inst_rec',
  DO_NOT_DISTURB: 'dnd',
  CALLER_ID: 'callerid',
} as const

export interface ConfigurationField {
  name: string
  value?: string
}

export interface ParkingLotRecord {
  name: string
  ext: string
  start: number
  end: number
}

export interface ConfigurationReply extends ProxyReply {
  action: 'cmd_corvane_config'
  fields: ConfigurationField[]
  parking_lots: ParkingLotRecord[]
  sip_config?: { webrtc_enabled?: boolean }
  sms_options?: { sms_footer_text?: string }
  additional_options?: Record<string, string>
}

export interface SystemFeaturesReply extends ProxyReply {
  action: 'cmd_sys_features'
  features: string[]
}

export interface QueueRecord {
  number: string
  name: string
  queue_url?: string
  feedback_form_enabled?: boolean
  queue_dispositions?: { id: string; name: string; hotkey: string; color: string }[]
  members?: string[]
}

export interface QueuesReply extends ProxyReply {
  action: 'queues'
  queues: QueueRecord[]
}

/** A place from which emergency calls may come. */
export interface AddressRecord {
  id: string
  label: string
  street: string
  city: string
  state: string
  zip5: string
  zip4: string
  floor: string
  room: string
}

export interface AddressesReply extends ProxyReply {
  action: 'cmd_get_addresses'
  addresses: AddressRecord[]
}

export interface RingGroupRecord {
  ext: string
  name: string
  url?: string
  login_required?: boolean
}

export interface RingGroupsReply extends ProxyReply {
  action: 'cmd_get_ring_groups'
  /** The names of the ring groups, by their numbers. */
  ring_groups?: Record<string, string>
  enhanced_ring_groups: RingGroupRecord[]
}

export interface IvrsReply extends ProxyReply {
  action: 'cmd_ivrs'
  ivrs: { number: string; name?: string }[]
}

/** A caller ID that the user may present, or a project code in its place. */
export interface CallerIdRecord {
  number: string
  description: string
}

/** What the PBX does for this user's calls. */
export interface EnhancedServicesReply extends ProxyReply {
  action: 'cmd_get_enhanced_services'
  services: string[]
  caller_ids: CallerIdRecord[]
  project_codes: CallerIdRecord[]
  block_callerid: CallerIdStatus
}
