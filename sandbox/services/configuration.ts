// What the PBX tells about itself: to anybody the brand that it belongs to, to its users its settings.
import type {
  ConfigurationReply,
  SystemFeaturesReply,
  QueuesReply,
  AddressesReply,
  IvrsReply,
  RingGroupsReply,
  EnhancedServicesReply,
} from '#ui/session/configuration.wire.ts'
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
      queues: (): Answer<QueuesReply> => ({ queues: [] }),
      cmd_get_addresses: (): Answer<AddressesReply> => ({ addresses: [] }),
      cmd_ivrs: (): Answer<IvrsReply> => ({ ivrs: [] }),
      cmd_get_ring_groups: (): Answer<RingGroupsReply> => ({ ring_groups: {}, enhanced_ring_groups: [] }),
      cmd_get_enhanced_services: (): Answer<EnhancedServicesReply> => ({
        services: ['dnd', 'callerid'],
        caller_ids: [],
        project_codes: [],
        block_callerid: { block: 0, next: 0 },
      }),
      cmd_meetme_list: () => ({ conferences: [] }),
      /** Each service that brings an ability of `SystemFeatures` adds its name. */
      cmd_sys_features: (): Answer<SystemFeaturesReply> => ({ features: ['CVP_CALL_HISTORY_SYNC'] }),
    },
  }
}
