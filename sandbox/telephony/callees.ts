// Who rings when a number is called: a colleague, the members of a group or a queue, or somebody outside.
import { randomUUID } from 'node:crypto'
import { CallState, Device } from '#ui/session/calls.wire.ts'
import type { QueueRecord } from '#ui/session/configuration.wire.ts'
import type { Agent } from '../centre/agents.ts'
import type { Person } from '../company/company.ts'
import { ivrs, queues, ringGroups } from '../company/numberPlan.ts'
import { troubledNumbers, type Party } from '../company/outsiders.ts'
import type { Exchange } from './exchange.ts'
import { Leg, type LegOptions } from './legs/leg.ts'
import { Cause, type Phone } from './legs/phone.ts'
import { RINGING_MS, SimulatedPhone, type Script } from './legs/simulatedPhone.ts'
import { echoing, talking, type Voice } from './media/voices.ts'
import type { SipConnection } from './sip/connection.ts'
import { Softphone } from './sip/softphone.ts'

const EMERGENCY_NUMBERS = ['112', '911', '933']
const OUTSIDE_NUMBER = /^\+?\d{5,}$/

const ECHO_RINGING_MS = 300
/** How long the network takes to say that a call can't be made. */
const REFUSAL_MS = 200

const scripts: Record<string, Script> = {
  [troubledNumbers.busy]: { endsAfter: REFUSAL_MS, cause: Cause.BUSY },
  [troubledNumbers.failing]: { endsAfter: REFUSAL_MS, cause: Cause.NETWORK_FAILURE },
  [troubledNumbers.declining]: { endsAfter: RINGING_MS, cause: Cause.DECLINED },
  [troubledNumbers.unanswered]: {},
}

/** What a call tells of the way it came. */
export interface Route extends Pick<LegOptions, 'details' | 'hasWrapUp' | 'device'> {
  /** Softphones are asked to answer by themselves, as an intercom or a caller who forges the header does. */
  answersItself?: boolean
}

export const partyOf = ({ extension, name }: Person): Party => ({ number: extension, name })

/** A queue or a ring group, for one caller. */
export interface Group {
  readonly number: string
  readonly name: string
  /** Those who take its calls at this moment. */
  readonly takers: () => Person[]
  readonly routeTo: (member: Person) => Route
}

/** @param callerUid by which a queue knows the caller */
export function findGroup(
  exchange: Exchange,
  number: string,
  callerUid: string = randomUUID(),
): Group | undefined {
  const { pbx } = exchange
  const ringGroup = ringGroups.find(({ ext }) => ext === number)
  if (ringGroup) {
    const { name, isEnhanced } = ringGroup
    const takers = () => pbx.company.people.filter(({ ringGroups: joined }) => joined.get(number)?.takesCalls)
    return { number, name, takers, routeTo: () => (isEnhanced ? { details: { erg: name } } : {}) }
  }
  const queue = queues.find((candidate) => candidate.number === number)
  if (!queue) return undefined
  const { agents } = pbx.centre
  /** Some work on a colleague's phone. */
  const phoneOf = (agent: Agent) => exchange.findPerson(agents.shiftOf(agent)?.extension ?? '')
  const canRing = (agent: Agent) => {
    const owner = phoneOf(agent)
    return (
      agents.shiftOf(agent)?.device !== Device.DEVICE_SOFTPHONE || (owner && hasSoftphone(exchange, owner))
    )
  }
  const available = () =>
    agents.all.filter(
      (agent) => queue.members?.includes(agent.id) && agents.isAvailable(agent) && canRing(agent),
    )
  return {
    number,
    name: queue.name,
    takers: () =>
      available()
        .flatMap((agent) => phoneOf(agent) ?? [])
        .filter((owner) => !exchange.inWrapUp.has(owner)),
    routeTo: (owner) => {
      const agent = available().find((one) => phoneOf(one) === owner)
      const route = throughQueue(queue, agent?.person ?? owner, callerUid)
      return { ...route, device: agent && agents.shiftOf(agent)?.device }
    },
  }
}

/** Makes a number's phones ring; or says why none does. */
export function ringNumber(exchange: Exchange, number: string, from: Party): Leg[] | Cause {
  const agent = exchange.pbx.centre.agents.all.find((known) => known.number === number)
  const person = agent?.person ?? exchange.findPerson(number)
  if (person && (person.dnd || number === from.number)) return Cause.BUSY
  const group = findGroup(exchange, number)
  const people = person ? [person] : group?.takers()
  if (people) {
    const legs = ringAll(exchange, people, from, group?.routeTo)
    return legs.length > 0 ? legs : Cause.UNAVAILABLE
  }

  const menu = ivrs.find((ivr) => ivr.number === number)
  if (!menu && !OUTSIDE_NUMBER.test(number) && !EMERGENCY_NUMBERS.includes(number))
    return Cause.UNKNOWN_NUMBER
  const script = scripts[number] ?? { answersAfter: RINGING_MS }
  return [ringSimulated(exchange, { number, name: menu?.name ?? '' }, from, talking(number), script)]
}

export function ringSimulated(
  exchange: Exchange,
  party: Party,
  from: Party,
  voice: Voice,
  script: Script,
): Leg {
  return startRinging(new Leg(exchange, { party, other: from, incoming: 1 }), [
    new SimulatedPhone(voice, script),
  ])
}

/** The desk phone of somebody who isn't present answers by itself, unless it is told to wait. */
export function ringPerson(
  exchange: Exchange,
  person: Person,
  from: Party,
  { answersItself = false, ...route }: Route,
  waits: boolean,
): Leg {
  const leg = new Leg(exchange, { party: partyOf(person), person, other: from, incoming: 1, ...route })
  const invitation = { from, uid: leg.uid, answersItself }
  const { device } = leg
  const phones: Phone[] =
    device === Device.DEVICE_DESKPHONE
      ? []
      : exchange.softphonesOf(person).map((at) => Softphone.ring(at, invitation))
  if (person === exchange.pbx.company.echo)
    phones.push(new SimulatedPhone(echoing(), { answersAfter: ECHO_RINGING_MS }))
  else if (!person.lacksDeskPhone && device !== Device.DEVICE_SOFTPHONE)
    phones.push(new SimulatedPhone(talking(person.name), waits ? {} : { answersAfter: RINGING_MS }))
  return startRinging(leg, phones)
}

/** A softphone that registers while its extension rings is rung as well: its user has just come. */
export function ringLate(exchange: Exchange, softphone: SipConnection, person: Person): void {
  for (const leg of exchange.legsOf(person)) {
    const { uid, record, device } = leg
    const from = { number: record.connectedNum, name: record.connectedName }
    if (record.state === CallState.RINGING && device !== Device.DEVICE_DESKPHONE)
      leg.ringToo(Softphone.ring(softphone, { uid, from, answersItself: false }))
  }
}

export function throughQueue(queue: QueueRecord, agent: Person, q_caller_uid: string = randomUUID()): Route {
  const hasForm = queue.feedback_form_enabled === true
  return {
    details: {
      agent: { id: agentIdOf(agent), queue: queue.name, q_caller_uid, survey_enabled: hasForm },
    },
    hasWrapUp: hasForm || Boolean(queue.queue_dispositions?.length),
  }
}

function agentIdOf({ account, extension }: Person): string {
  return `Agent/${account.agent?.number ?? extension}`
}

const hasSoftphone = (exchange: Exchange, person: Person) => exchange.softphonesOf(person).length > 0

/** Those who can be reached. */
export function ringAll(
  exchange: Exchange,
  people: Person[],
  from: Party,
  routeTo: (person: Person) => Route = () => ({}),
): Leg[] {
  const reached = people.filter(
    (person) =>
      !person.dnd &&
      person.extension !== from.number &&
      (!person.lacksDeskPhone || hasSoftphone(exchange, person)),
  )
  // No simulated colleague snatches a call from somebody who is there.
  const waits = reached.some((person) => exchange.isPresent(person))
  return reached.map((person) => ringPerson(exchange, person, from, routeTo(person), waits))
}

function startRinging(leg: Leg, phones: Phone[]): Leg {
  leg.ring(
    phones,
    () => leg.place?.answered?.(leg),
    (cause) => leg.end(cause),
  )
  return leg
}
