// The figures of queues and ring groups, worked out from their calls and their members' phones. All servers that tell
// of these groups take them from here.
import {
  MemberEndpointStatus,
  type DailyStatsResponse,
  type RealtimeStatsResponse,
} from '#ui/dashboards/metrics.wire.ts'
import type { Person } from '#sandbox/company/company.ts'
import type { Pbx } from '#sandbox/pbx.ts'
import { Hint, type Exchange } from '#sandbox/telephony/exchange.ts'
import type { CentreCall } from './calls.ts'
import type { Centre } from './centre.ts'

/** The mean; 0 where there are no numbers. */
export const average = (numbers: number[]): number =>
  numbers.reduce((sum, number) => sum + number, 0) / (numbers.length || 1)

export const midnight = (): number => new Date().setHours(0, 0, 0, 0)

export interface EndedCall extends CentreCall {
  ended: number
}

export const endedToday = (calls: CentreCall[]): EndedCall[] =>
  calls.filter((call): call is EndedCall => call.ended !== undefined && call.ended >= midnight())

/** How many seconds the caller has waited, for an answer or until giving up. */
const waitOf = ({ joined, answered, ended }: EndedCall): number => ((answered ?? ended) - joined) / 1000

/** How many seconds they have spoken; 0 for a call that nobody has taken. */
const talkOf = ({ answered, ended }: EndedCall): number => (ended - (answered ?? ended)) / 1000

export function dayOf(calls: CentreCall[]): DailyStatsResponse {
  const ended = endedToday(calls)
  const answered = ended.filter((call) => call.answered !== undefined)
  return {
    completed: ended.length,
    answered: answered.length,
    abandoned: ended.length - answered.length,
    average_wait_time: average(ended.map(waitOf)),
    average_talk_time: average(answered.map(talkOf)),
  }
}

export function phoneOf(exchange: Exchange, person: Person): MemberEndpointStatus {
  const hint = exchange.hintOf(person)
  if (hint & Hint.UNAVAILABLE) return MemberEndpointStatus.OFFLINE
  if (hint & (Hint.IN_USE | Hint.ON_HOLD)) return MemberEndpointStatus.ON_CALL
  return hint & Hint.RINGING ? MemberEndpointStatus.RINGING : MemberEndpointStatus.IDLE
}

/** Counts people by what their phones do. One that rings isn't on a call yet. */
function countPhones(
  exchange: Exchange,
  people: Person[],
): { on_call: number; idle: number; online: number } {
  const phones = people.map((person) => phoneOf(exchange, person))
  const online = phones.filter((phone) => phone !== MemberEndpointStatus.OFFLINE).length
  const on_call = phones.filter((phone) => phone === MemberEndpointStatus.ON_CALL).length
  return { on_call, idle: online - on_call, online }
}

export const callsOf = ({ calls }: Centre, groups: string[]): CentreCall[] =>
  calls.all.filter(({ group }) => groups.includes(group))

const countWaiting = (centre: Centre, groups: string[]): number =>
  callsOf(centre, groups).filter(({ answered, ended }) => !answered && !ended).length

/** The state of enhanced ring groups together, given by their numbers. Somebody in two of them counts once. */
export function stateOfRingGroups(
  { exchange, centre, company }: Pbx,
  groups: string[],
): RealtimeStatsResponse {
  const takers = company.people.filter(({ ringGroups }) =>
    groups.some((group) => ringGroups.get(group)?.takesCalls),
  )
  return {
    waiting_calls: countWaiting(centre, groups),
    members: { logged_in: takers.length, ...countPhones(exchange, takers) },
  }
}

/** The state of queues together, given by their numbers. An agent in a pause counts neither as idle nor as on a call. */
export function stateOfQueues({ exchange, centre }: Pbx, groups: string[]): RealtimeStatsResponse {
  const { agents } = centre
  const atWork = agents.all.filter(
    (agent) => agents.shiftOf(agent) && groups.some((group) => centre.isMember(agent.id, group)),
  )
  const free = atWork.filter((agent) => agents.isAvailable(agent))
  const { on_call, idle } = countPhones(
    exchange,
    free.map(({ person }) => person),
  )
  return {
    waiting_calls: countWaiting(centre, groups),
    members: { logged_in: atWork.length, on_call, idle, paused: atWork.length - free.length },
  }
}
