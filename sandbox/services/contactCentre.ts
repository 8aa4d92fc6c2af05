// The agents of the contact centre: who takes calls, on which phone, and who makes a pause.
import { z } from 'zod'
import {
  AgentPauseFlag,
  CCEventTypes,
  type AgentEvent,
  type AgentsReply,
  type DialerConfigReply,
  type PauseReasonsReply,
} from '#ui/session/contactCentre.wire.ts'
import { AuthErrorType } from '#ui/session/login.wire.ts'
import type { Pbx } from '../pbx.ts'
import { Refusal, type Answer, type Service } from './service.ts'

const loginRequest = z.object({ agent_number: z.string(), pin: z.string(), pause: z.number() })
const pauseRequest = z.object({ pause: z.literal(Object.values(AgentPauseFlag)), pause_reason: z.string() })

export function contactCentre(pbx: Pbx): Service {
  const agents = pbx.company.people.flatMap(({ account, ...person }) =>
    account.agent
      ? [{ id: person.userId, name: person.name, extension: person.extension, ...account.agent }]
      : [],
  )
  const loggedIn = pbx.keep('agents at work', () => new Set<string>())
  const tell = (agent: (typeof agents)[number], event: AgentEvent['event']) =>
    pbx.clients.tell({ type: 'event', event, agent_id: agent.id, extension: agent.extension } as AgentEvent)

  return {
    requests: {
      agents: (): Answer<AgentsReply> => ({
        agents: agents.map(({ id, number, name, extension }) => ({
          id,
          number,
          name,
          ...(loggedIn.has(id) && { extension }),
        })),
      }),
      agent_pause_reason_codes: (): Answer<PauseReasonsReply> => ({
        reasons: [
          { code: '1', name: 'Lunch' },
          { code: '2', name: 'Training' },
        ],
      }),
      cmd_dialer_config: (): Answer<DialerConfigReply> => ({
        dialerCampaigns: [],
        dialerMembers: [],
        dialerDispositions: [],
      }),
      agent_login: (request) => {
        const { agent_number, pin } = loginRequest.parse(request)
        const agent = agents.find(({ number }) => number === agent_number)
        if (!agent) throw new Refusal(AuthErrorType.AGENT_NUMBER_INVALID, 'No such agent')
        if (agent.pin !== pin) throw new Refusal(AuthErrorType.AGENT_PIN_INVALID, 'Wrong PIN')
        loggedIn.add(agent.id)
        tell(agent, CCEventTypes.AGENT_LOGGED_IN)
        return {}
      },
      agent_logoff: (_, { signIn }) => {
        const agent = agents.find(({ id }) => id === signIn.person.userId)
        if (agent && loggedIn.delete(agent.id)) tell(agent, CCEventTypes.AGENT_LOGGED_OFF)
        return {}
      },
      agent_pause: (request) => {
        pauseRequest.parse(request)
        return {}
      },
    },
  }
}
