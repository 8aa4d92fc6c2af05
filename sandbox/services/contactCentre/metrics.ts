// The PBX's metrics of ring groups and queues, for dashboards. Nothing is counted up here: all of it follows from the calls.
import { z } from 'zod'
import { DEFAULT_TENANT } from '#ui/contacts/contacts.wire.ts'
import {
  DAILY,
  IDENTITY_HEADER,
  MetricsPath,
  type ErgCallRecord,
  type ErgMemberRecord,
  type MetricsAnswers,
} from '#ui/dashboards/metrics.wire.ts'
import type { CentreCall } from '#sandbox/centre/calls.ts'
import {
  callsOf,
  dayOf,
  endedToday,
  phoneOf,
  stateOfQueues,
  stateOfRingGroups,
} from '#sandbox/centre/figures.ts'
import type { Person } from '#sandbox/company/company.ts'
import { queues, ringGroups } from '#sandbox/company/numberPlan.ts'
import type { Pbx } from '#sandbox/pbx.ts'
import { refuse, Refusal } from '#sandbox/server/refusal.ts'
import type { RestHandler, Service } from '#sandbox/services/service.ts'

const enhanced = ringGroups.filter(({ isEnhanced }) => isEnhanced)

const identity = z.object({ extid: z.number(), uuid: z.string() })

interface Asked {
  person: Person
  query: URLSearchParams
}

/** Refuses a request whose header names somebody else than its token does. */
function checkIdentity(request: Request, person: Person): void {
  const header = Buffer.from(request.headers.get(IDENTITY_HEADER) ?? '', 'base64').toString()
  const { extid, uuid } = identity.parse(JSON.parse(header))
  if (extid !== Number(person.extension) || uuid !== person.userId)
    throw new Refusal(400, 'The identity is not that of the token.')
}

const serve =
  (answer: (asked: Asked) => object): RestHandler =>
  (request, person) => {
    try {
      checkIdentity(request, person)
      return Response.json(answer({ person, query: new URL(request.url).searchParams }))
    } catch (error) {
      return refuse(error)
    }
  }

const forDay =
  <Answer>(answer: (asked: Asked) => Answer) =>
  (asked: Asked): Answer => {
    if (asked.query.get('aggregate') !== DAILY) throw new Refusal(400, 'Only the day can be asked for.')
    return answer(asked)
  }

/** The numbers of the groups with these names, or of all groups if there are none. */
function choose(groups: { number: string; name: string }[], names: string[]): string[] {
  if (names.some((asked) => !groups.some(({ name }) => name === asked)))
    throw new Refusal(404, 'No such group or queue.')
  return groups.filter(({ name }) => names.length === 0 || names.includes(name)).map(({ number }) => number)
}

const toSeconds = (time = 0): number => Math.floor(time / 1000)

export function metrics(pbx: Pbx): Service {
  const { centre, company, exchange } = pbx
  const groupsOf = ({ query }: Asked) =>
    choose(
      enhanced.map(({ ext, name }) => ({ number: ext, name })),
      query.getAll('erg_id'),
    )
  /** The queues that somebody may ask about: those in which they are an agent. */
  const queuesOf = ({ person, query }: Asked) => {
    const agent = centre.agents.of(person)
    const own = queues.filter(({ members }) => agent && members?.includes(agent.id))
    return choose(own, query.getAll('queue_id'))
  }

  const describeCall = ({ uid, group, caller, member, joined, answered }: CentreCall): ErgCallRecord => ({
    queue_name: enhanced.find(({ ext }) => ext === group)?.name ?? '',
    channel_id: uid,
    agent_name: (member && exchange.findPerson(member)?.name) ?? '',
    caller_number: caller.number,
    caller_name: caller.name,
    status: answered ? 'active' : 'waiting',
    entry_time: toSeconds(joined),
    answered_time: toSeconds(answered),
  })

  const describeMember = (person: Person): ErgMemberRecord => ({
    name: person.name,
    number: person.extension,
    endpoint_status: phoneOf(exchange, person),
    in_status_since: toSeconds(exchange.hintSince(person)),
    queue_status: Object.fromEntries(
      enhanced.flatMap(({ ext, name }) => {
        const membership = person.ringGroups.get(ext)
        if (!membership) return []
        const { takesCalls, since } = membership
        return [[ext, { queue_name: name, dynamic: takesCalls, state_since: toSeconds(since) }]]
      }),
    ),
  })

  const membersOf = (groups: string[]): Person[] =>
    company.people.filter((person) => groups.some((group) => person.ringGroups.has(group)))

  const answers: { [Path in keyof MetricsAnswers]: (asked: Asked) => MetricsAnswers[Path] } = {
    [MetricsPath.ERGS]: (asked) => stateOfRingGroups(pbx, groupsOf(asked)),
    [MetricsPath.ERG_CALLS](asked) {
      const status = asked.query.get('status')
      const calls = callsOf(centre, groupsOf(asked))
        .filter(({ ended }) => ended === undefined)
        .map(describeCall)
      return { calls: calls.filter((call) => !status || call.status === status) }
    },
    [MetricsPath.ERG_MEMBERS]: (asked) =>
      Object.fromEntries(
        membersOf(groupsOf(asked)).map((person) => [person.extension, describeMember(person)]),
      ),
    [MetricsPath.ERG_DAY]: forDay((asked) => dayOf(callsOf(centre, groupsOf(asked)))),
    [MetricsPath.MEMBERS_DAY]: forDay((asked) => {
      const groups = groupsOf(asked)
      const calls = endedToday(callsOf(centre, groups))
      return {
        members_calls: membersOf(groups).map(({ extension }) => ({
          ext: extension,
          answered_calls: calls.filter(({ member }) => member === extension).length,
          unanswered_calls: calls.filter(({ member, rang }) => !member && rang.has(extension)).length,
        })),
      }
    }),
    [MetricsPath.QUEUES]: (asked) => stateOfQueues(pbx, queuesOf(asked)),
    [MetricsPath.QUEUE_DAY]: forDay((asked) => dayOf(callsOf(centre, queuesOf(asked)))),
  }

  return {
    rest: Object.fromEntries(
      Object.entries(answers).map(([path, answer]) => [`/${DEFAULT_TENANT}${path}`, serve(answer)]),
    ),
  }
}
