// All agents of the contact centre, and the one who works here.
import { defineStore } from 'pinia'
import { Agent } from '#ui/contactCentre/engine/people/agent.ts'
import type { OmniAgentRecord } from '#ui/contactCentre/omni.wire.ts'
import { useCurrentAgentStore } from '#ui/state/currentAgent.ts'

export const useAgentsStore = defineStore('agents', {
  ends: 'link',
  state: () => ({
    agents: new Map<string, Agent>(),
    /**
     * The extension on which the PBX has the user logged in as an agent: empty for none, undefined until it has said
     * so.
     */
    ownExtension: undefined as string | undefined,
  }),
  getters: {
    agentsList: ({ agents }): Agent[] => [...agents.values()],
    /** The agent who works here; undefined while the service hasn't told of them. */
    currentAgent: ({ agents }): Agent | undefined => agents.get(useCurrentAgentStore().agentId),
    getAgentById:
      ({ agents }) =>
      (id: string): Agent | undefined =>
        agents.get(id),
    getAgentNameById:
      ({ agents }) =>
      (id: string): string =>
        agents.get(id)?.name ?? '',
  },
  actions: {
    /** Replaces the list with everybody there is. The phones and the day's figures come from elsewhere, and stay. */
    setAgents(records: OmniAgentRecord[]) {
      const known = this.agents
      this.agents = new Map(
        records.map((record) => {
          const agent = new Agent(record)
          const { loginExt = '', dailyStats = null } = known.get(agent.id) ?? {}
          return [agent.id, Object.assign(agent, { loginExt, dailyStats })]
        }),
      )
    },
    addAgent(record: ConstructorParameters<typeof Agent>[0]) {
      this.agents.set(record.id, new Agent(record))
    },
    removeAgent(id: string) {
      this.agents.delete(id)
    },
    /** Changes an agent, and does nothing for somebody unknown. */
    updateAgent(id: string, change: Partial<Omit<Agent, 'id'>>) {
      const agent = this.agents.get(id)
      if (agent) Object.assign(agent, change)
    },
  },
})
