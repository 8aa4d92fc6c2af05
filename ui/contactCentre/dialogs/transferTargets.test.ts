// Who is offered for a conversation that changes hands.
import '#ui/testing/store.ts'
import { expect, test } from 'vitest'
import { agentChoices, queueChoices } from '#ui/contactCentre/dialogs/transferTargets.ts'
import { useAgentsStore } from '#ui/contactCentre/engine/people/agentsStore.ts'
import { useQueuesStore } from '#ui/contactCentre/engine/people/queuesStore.ts'
import { AgentState } from '#ui/contactCentre/records/agentState.ts'
import { useCurrentAgentStore } from '#ui/state/currentAgent.ts'

test('the members of the chosen queue, but not who has the conversation; the user isn’t counted as free', () => {
  const { ONLINE, OFFLINE } = AgentState
  for (const [id, name, state] of [
    ['Agent/1', 'Samuel', ONLINE],
    ['Agent/2', 'Émile', ONLINE],
    ['Agent/3', 'Ada', OFFLINE],
    ['Agent/4', 'Zoe', ONLINE],
    ['Agent/5', 'Ada', ONLINE],
  ] as const) {
    const status = { state, login_time: 0, busy: false, pause_time: 0, pause_reason: '' }
    useAgentsStore().addAgent({ id, name, status })
  }
  useCurrentAgentStore().setAgentNumber('1')
  const mail = {
    id: 'mail',
    name: 'Mail',
    agents: ['Agent/1', 'Agent/2', 'Agent/3', 'Agent/5'],
    channels: 4,
    voice: false,
  }
  useQueuesStore().setQueues([
    mail,
    { ...mail, id: '501', name: 'Support', agents: ['Agent/4'], voice: true },
  ])
  expect(queueChoices().map(({ label }) => label)).toEqual(['Mail (2)'])
  const labels = agentChoices('mail', 'Agent/1').map(({ label }) => label)
  expect(labels).toEqual(['Ada (3)', 'Ada (5)', 'Émile'])
})
