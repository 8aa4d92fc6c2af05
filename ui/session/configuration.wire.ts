// What the client proxy tells about the PBX's configuration and abilities.
import type { ProxyReply } from './cvproxy.wire.ts'

export interface ConfigurationField {
  name: string
  value: string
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
  sip_config?: { webrtc_enabled: boolean }
  sms_options?: { sms_footer_text: string }
  additional_options?: Record<string, string>
}

export interface SystemFeaturesReply extends ProxyReply {
  action: 'cmd_sys_features'
  features: string[]
}
