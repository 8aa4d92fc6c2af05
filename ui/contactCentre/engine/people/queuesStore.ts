// The contact centre's queues, and the phone calls that are in them.
import { defineStore } from 'pinia'
import { ContactCenterQueue, QueueCall } from '#ui/contactCentre/engine/people/queue.ts'
import type { OmniQueueRecord } from '#ui/contactCentre/omni.wire.ts'

export const useQueuesStore = defineStore('queues', {
  ends: 'link',
  state: () => ({
    queues: new Map<string, ContactCenterQueue>(),
    /** The calls by the PBX's uid. */
    calls: new Map<string, QueueCall>(),
  }),
  getters: {
    queuesList: ({ queues }): ContactCenterQueue[] => [...queues.values()],
    getQueueById:
      ({ queues }) =>
      (id: string): ContactCenterQueue | undefined =>
        queues.get(id),
    getQueueNameById:
      ({ queues }) =>
      (id: string): string =>
        queues.get(id)?.name ?? '',
    isAgentMemberOfQueue:
      ({ queues }) =>
      (agentId: string, queueId: string): boolean =>
        queues.get(queueId)?.agents.includes(agentId) ?? false,
    getAgentVoiceQueues:
      ({ queues }) =>
      (agentId: string): ContactCenterQueue[] =>
        [...queues.values()].filter(({ voice, agents }) => voice && agents.includes(agentId)),
    getAgentMessagingQueues:
      ({ queues }) =>
      (agentId: string): ContactCenterQueue[] =>
        [...queues.values()].filter(({ voice, agents }) => !voice && agents.includes(agentId)),
  },
  actions: {
    /** Replaces the queues with all there are, with their calls. The day's figures come from elsewhere, and stay. */
    setQueues(records: OmniQueueRecord[]) {
      const known = this.queues
      this.queues = new Map(
        records.map((record) => {
          const queue = new ContactCenterQueue(record)
          return [queue.id, Object.assign(queue, { dailyStats: known.get(queue.id)?.dailyStats ?? null })]
        }),
      )
      const calls = records.flatMap(({ id, dashboard_info }) =>
        (dashboard_info?.calls ?? []).map((call) => new QueueCall(id, call)),
      )
      this.calls = new Map(calls.map((call) => [call.id, call]))
    },
    setQueue(record: OmniQueueRecord) {
      this.queues.set(record.id, new ContactCenterQueue(record))
    },
    deleteQueue(id: string) {
      this.queues.delete(id)
    },
    /** Changes a queue, and does nothing for an unknown one. */
    updateQueue(id: string, change: Partial<Omit<ContactCenterQueue, 'id' | 'voice'>>) {
      const queue = this.queues.get(id)
      if (queue) Object.assign(queue, change)
    },
    addCall(call: QueueCall) {
      this.calls.set(call.id, call)
    },
    removeCall(id: string) {
      this.calls.delete(id)
    },
  },
})
