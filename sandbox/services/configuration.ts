// What the PBX tells about itself: to anybody the brand that it belongs to, to its users its settings.
import type { ConfigurationReply, SystemFeaturesReply } from '#ui/session/configuration.wire.ts'
import type { Answer, Service } from './service.ts'

export function configuration(): Service {
  return {
    web: {
      '/internal-server-info': () => Response.json({ brand_id: 0 }),
    },
    requests: {
      cmd_corvane_config: (): Answer<ConfigurationReply> => ({
        fields: [
          { name: 'country_code', value: 'US' },
          // No softphone can register here, so calls go through the desk phone.
          { name: 'varnok_default_client_phone', value: 'deskphone' },
        ],
        parking_lots: [],
        sip_config: { webrtc_enabled: false },
      }),
      /** Each service that brings an ability of `SystemFeatures` adds its name. */
      cmd_sys_features: (): Answer<SystemFeaturesReply> => ({ features: ['CVP_CALL_HISTORY_SYNC'] }),
    },
  }
}
