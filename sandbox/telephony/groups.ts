// Who takes the calls of a queue, a ring group or an agent's number at this moment, and on which phone.
import { randomUUID } from 'node:crypto'
import { Device } from '#ui/session/calls.wire.ts'
import type { QueueRecord } from '#ui/session/configuration.wire.ts'
import type { Agent } from '#sandbox/centre/agents.ts'
import type { Person } from '#sandbox/company/company.ts'
import { queues, ringGroups } from '#sandbox/company/numberPlan.ts'
import type { Exchange } from './exchange.ts'
import type { LegOptions } from './legs/leg.ts'

/** How a call came: what its record tells of that, and how it rings. */
export interface Route extends Pick<LegOptions, 'details' | 'hasWrapUp' | 'device'> {
  /** Softphones are asked to answer by themselves, as an intercom or a caller who forges the header does. */
  answersItself?: boolean
}

/** Somebody whose phones are to ring. */
export interface Callee {
  person: Person
  route?: Route
}

/** A queue or a ring group, for one caller. */
export interface Group {
  readonly number: string
  readonly name: string
  readonly takers: () => Callee[]
}

/** @param callerUid the id by which a queue knows the caller */
export function findGroup(
  exchange: Exchange,
  number: string,
  callerUid: string = randomUUID(),
): Group | undefined {
  const { company, centre } = exchange.pbx
  const ringGroup = ringGroups.find(({ ext }) => ext === number)
  if (ringGroup) {
    const { name, isEnhanced } = ringGroup
    const route = isEnhanced ? { details: { erg: name } } : {}
    const members = () => company.people.filter((person) => person.ringGroups.get(number)?.takesCalls)
    return { number, name, takers: () => members().map((person) => ({ person, route })) }
  }
  const queue = queues.find((candidate) => candidate.number === number)
  if (!queue) return undefined
  const { agents } = centre
  const isFree = (agent: Agent) =>
    queue.members?.includes(agent.id) && agents.isAvailable(agent) && !exchange.inWrapUp.has(agent.id)
  const takers = () =>
    agents.all.filter(isFree).flatMap((agent) =>
      workplaceOf(exchange, agent).map(({ person, route }) => ({
        person,
        route: { ...route, ...throughQueue(queue, agent.person, callerUid) },
      })),
    )
  return { number, name: queue.name, takers }
}

/**
 * The phone on which an agent works, which may be a colleague's. There is none for an agent who is off, or while it
 * can't ring.
 */
export function workplaceOf(exchange: Exchange, agent: Agent): Callee[] {
  const { extension = '', device } = exchange.pbx.centre.agents.shiftOf(agent) ?? {}
  const person = exchange.findPerson(extension)
  const canRing = device !== Device.DEVICE_SOFTPHONE || (person && exchange.softphonesOf(person).length > 0)
  return person && canRing ? [{ person, route: { device } }] : []
}

export function throughQueue(queue: QueueRecord, agent: Person, q_caller_uid: string = randomUUID()): Route {
  const { account, extension } = agent
  const hasForm = queue.feedback_form_enabled === true
  const id = `Agent/${account.agent?.number ?? extension}`
  return {
    details: { agent: { id, queue: queue.name, q_caller_uid, survey_enabled: hasForm } },
    hasWrapUp: hasForm || Boolean(queue.queue_dispositions?.length),
  }
}
