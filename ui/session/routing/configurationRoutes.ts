// What the PBX tells about itself, and the contact centre's agents.
import { hasForm, type Form } from '#ui/foundation/forms.ts'
import { getCCAuthErrorDescription } from '#ui/foundation/signIn/errorTexts.ts'
import { toast } from '#ui/kit/feedback/toast.ts'
import { commit, dispatch, store } from '#ui/state/store.ts'
import type { SystemFeatures } from '#ui/state/values.ts'
import type {
  AddressesReply,
  ConfigurationReply,
  EnhancedServicesReply,
  IvrsReply,
  QueuesReply,
  RingGroupsReply,
} from '#ui/session/configuration.wire.ts'
import {
  CCActionTypes,
  CCEventTypes,
  type AgentEvent,
  type AgentsReply,
  type DialerConfigReply,
  type PauseReasonsReply,
} from '#ui/session/contactCentre.wire.ts'
import { RELOAD_EVENT } from '#ui/session/cvproxy.wire.ts'
import { engine } from '#ui/state/engines/engines.ts'
import { finishReload, takeChange } from '#ui/session/requests/pbxData.ts'
import { route, type Route } from '#ui/session/routing/route.ts'
import { session } from '#ui/state/session/session.ts'

/** Takes the reply to an agent's command. Only a refusal matters here, since the PBX tells in events what it changes. */
const agentCommand: Route = ({ error_code }) => {
  if (typeof error_code === 'number')
    toast.error(getCCAuthErrorDescription(error_code, 'agent.state-not-changed'))
}

/** Whatever has a number and a name. A missing name is replaced by the number. */
const named: Form = { otherNames: { name: 'number' }, texts: ['number', 'name'] }

const queue: Form = {
  ...named,
  maybeTexts: ['queue_url'],
  flags: ['feedback_form_enabled'],
  textLists: ['members'],
  lists: { queue_dispositions: { texts: ['id'], maybeTexts: ['name', 'hotkey', 'color'] } },
}

const ringGroup: Form = {
  otherNames: { name: 'ext' },
  texts: ['ext', 'name'],
  maybeTexts: ['url'],
  flags: ['login_required'],
}

const address: Form = {
  texts: ['id'],
  maybeTexts: ['label', 'street', 'city', 'state', 'zip5', 'zip4', 'floor', 'room'],
}

const agentRecord: Form = { texts: ['id'], maybeTexts: ['number', 'name', 'extension'] }

const callerId: Form = { texts: ['number'], maybeTexts: ['description'] }

export const configurationReplies: Record<string, Route> = {
  // This frame says that every part of the request is answered, where a proxy sends it, or that none will be.
  multiple_requests: finishReload,
  cmd_corvane_config: route(
    {
      lists: {
        fields: { texts: ['name'], maybeTexts: ['value'] },
        parking_lots: { texts: ['ext'], maybeTexts: ['name'], numbers: ['start', 'end'] },
      },
      maybeRecords: {
        sip_config: { flags: ['webrtc_enabled'] },
        sms_options: { maybeTexts: ['sms_footer_text'] },
      },
      textRecords: ['additional_options'],
    },
    (configuration: ConfigurationReply) => dispatch('loadCorvaneConfig', configuration),
  ),
  cmd_sys_features: (frame) => {
    // A PBX that doesn't know this request has none of the features. If it refuses only a later one, at a reload, it
    // still has those that it has told.
    if (frame.error_code !== undefined && store.state.systemFeaturesLoaded) return undefined
    const isList = hasForm(frame, { textLists: ['features'] })
    commit('SET_SYSTEM_FEATURES', isList ? (frame.features as SystemFeatures[]) : [])
    // The features say whether the PBX keeps a call history.
    return session.callHistory?.startSync()
  },
  queues: route({ lists: { queues: queue } }, ({ queues }: QueuesReply) => commit('SET_QUEUES', queues)),
  cmd_get_addresses: route({ lists: { addresses: address } }, ({ addresses }: AddressesReply) =>
    commit('SET_EMERGENCY_ADDRESSES', addresses),
  ),
  cmd_ivrs: route({ lists: { ivrs: named } }, ({ ivrs }: IvrsReply) => commit('SET_IVRS', ivrs)),
  cmd_get_ring_groups: route(
    { textRecords: ['ring_groups'], lists: { enhanced_ring_groups: ringGroup } },
    ({ ring_groups = {}, enhanced_ring_groups }: RingGroupsReply) => {
      commit('SET_DIAL_GROUPS', ring_groups)
      commit('SET_ENHANCED_RING_GROUPS', enhanced_ring_groups)
    },
  ),
  cmd_get_enhanced_services: route(
    {
      textLists: ['services'],
      lists: { caller_ids: callerId, project_codes: callerId },
      records: { block_callerid: { numbers: ['block', 'next'] } },
    },
    ({ services, caller_ids, project_codes, block_callerid }: EnhancedServicesReply) => {
      commit('SET_ENHANCED_SERVICES', services)
      commit('SET_CALLER_ID_NUMBERS', caller_ids)
      commit('SET_PROJECT_CODES', project_codes)
      commit('SET_BLOCK_CALLER_ID_STATUS', block_callerid)
    },
  ),

  [CCActionTypes.AGENT_LOGIN]: agentCommand,
  [CCActionTypes.AGENT_PAUSE]: agentCommand,
  [CCActionTypes.AGENT_LOGOFF]: agentCommand,
  [CCActionTypes.AGENTS]: route({ lists: { agents: agentRecord } }, ({ agents }: AgentsReply) =>
    engine('contactCentre').setAgents(agents),
  ),
  [CCActionTypes.AGENT_PAUSE_REASON_CODES]: route(
    { lists: { reasons: { texts: ['code'], maybeTexts: ['name'] } } },
    ({ reasons }: PauseReasonsReply) => engine('contactCentre').setPauseReasons(reasons),
  ),
  [CCActionTypes.DIALER_CONFIG]: route(
    {
      lists: {
        dialerCampaigns: { texts: ['id'], maybeTexts: ['name'] },
        dialerMembers: ['campid', 'agentid'],
      },
    },
    (config: DialerConfigReply) => engine('contactCentre').loadDialerConfig(config),
  ),
}

const agent = (take: (event: AgentEvent) => unknown) =>
  route({ texts: ['agent_id'], maybeTexts: ['extension'] }, take)

export const configurationEvents: Record<string, Route> = {
  [RELOAD_EVENT]: takeChange,
  [CCEventTypes.AGENT_LOGGED_IN]: agent(({ agent_id, extension = '' }: AgentEvent) =>
    engine('contactCentre').setAgentLoginExt(agent_id, extension),
  ),
  [CCEventTypes.AGENT_LOGGED_OFF]: agent(({ agent_id }) =>
    engine('contactCentre').removeAgentLoginExt(agent_id),
  ),
  [CCEventTypes.AGENT_REMOVED]: agent(({ agent_id }) => engine('contactCentre').removeAgent(agent_id)),
}
