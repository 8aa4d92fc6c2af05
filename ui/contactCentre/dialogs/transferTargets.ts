// Who can take a conversation that is handed over: the queues, and the agents of each.
import type { Agent } from '#ui/contactCentre/engine/people/agent.ts'
import { useAgentsStore } from '#ui/contactCentre/engine/people/agentsStore.ts'
import type { ContactCenterQueue } from '#ui/contactCentre/engine/people/queue.ts'
import { useQueuesStore } from '#ui/contactCentre/engine/people/queuesStore.ts'
import { createAppCollator } from '#ui/foundation/texts/languages.ts'
import { useCurrentAgentStore } from '#ui/state/currentAgent.ts'
import { withDistinctNames } from '#ui/state/directory/namesakes.ts'

interface Choice {
  id: string
  label: string
  /** The name, by which the choice is searched. */
  searchKey: string
}
export interface QueueChoice extends Choice {
  workingHours: boolean
}
export interface AgentChoice extends Choice {
  state: Agent['loginStatusText']
}

const sorted = <Entry extends Choice>(choices: Entry[]): Entry[] => {
  const { compare } = createAppCollator()
  return choices.sort((a, b) => compare(a.label, b.label))
}

/** How many members of a queue take conversations, not counting the user. */
export function countAvailable({ agents: members }: ContactCenterQueue): number {
  const agents = useAgentsStore()
  const { agentId } = useCurrentAgentStore()
  return members.filter((id) => id !== agentId && agents.getAgentById(id)?.isOnline).length
}

/** The queues for messages and mails. */
export const queueChoices = (): QueueChoice[] =>
  sorted(
    useQueuesStore()
      .queuesList.filter(({ voice }) => !voice)
      .map((queue) => ({
        id: queue.id,
        label: `${queue.name} (${countAvailable(queue)})`,
        searchKey: queue.name,
        workingHours: queue.workingHours,
      })),
  )

/** The members of a queue, whatever their state. */
export function agentChoices(queueId: string, exceptId = ''): AgentChoice[] {
  const agents = useAgentsStore()
  const members = useQueuesStore().getQueueById(queueId)?.agents ?? []
  const found = members.flatMap((id) => (id === exceptId ? undefined : agents.getAgentById(id)) ?? [])
  return sorted(
    withDistinctNames(
      found.map(({ id, name, loginStatusText: state }) => ({
        id,
        number: id.replace('Agent/', ''),
        name,
        state,
      })),
    ).map(({ id, name, state }) => ({ id, label: name, searchKey: name, state })),
  )
}
