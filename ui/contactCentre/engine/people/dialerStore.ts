// The campaigns in which the PBX calls customers for the agents.
import { defineStore } from 'pinia'
import { textOrEmpty } from '#ui/foundation/checks.ts'
import type { DialerConfigReply } from '#ui/session/contactCentre.wire.ts'

export interface Campaign {
  id: string
  name: string
  /** The ids of its agents. */
  members: string[]
}

export const useDialerStore = defineStore('dialer', {
  ends: 'link',
  state: () => ({ campaigns: new Map<string, Campaign>() }),
  getters: {
    getAgentCampaigns:
      ({ campaigns }) =>
      (agentId: string): Campaign[] =>
        [...campaigns.values()].filter(({ members }) => members.includes(agentId)),
  },
  actions: {
    loadDialerConfig({
      dialerCampaigns,
      dialerMembers,
    }: Pick<DialerConfigReply, 'dialerCampaigns' | 'dialerMembers'>) {
      this.campaigns = new Map(
        dialerCampaigns.map(({ id, name }) => {
          const members = dialerMembers.filter(({ campid }) => campid === String(id))
          return [
            String(id),
            { id: String(id), name: textOrEmpty(name), members: members.map(({ agentid }) => agentid) },
          ]
        }),
      )
    },
  },
})
