// How tests call queues and ring groups, and act for the members of ring groups.
import type { CentreCall } from '#sandbox/centre/calls.ts'
import { callsOf, dayOf, stateOfQueues, stateOfRingGroups } from '#sandbox/centre/figures.ts'
import { hire } from '#sandbox/company/company.ts'
import { queues, ringGroups } from '#sandbox/company/numberPlan.ts'
import { crowd } from '#sandbox/company/otherExtensions.ts'
import type { Pbx } from '#sandbox/pbx.ts'
import { dial } from '#sandbox/telephony/dialPlan.ts'
import { offHook } from '#sandbox/telephony/offHook.ts'
import { findCaller, type Caller } from './callers.ts'

/** A caller who waits, or talks, until one side hangs up. */
export interface QueueCaller {
  /** The id by which queues, ring groups and dashboards know the call. */
  uid: string
  hangUp(): void
}

const enhanced = ringGroups.filter(({ isEnhanced }) => isEnhanced).map(({ ext }) => ext)
const phoneQueues = queues.map(({ number }) => number)

export class QueueCallControl {
  readonly #pbx: Pbx

  constructor(pbx: Pbx) {
    this.#pbx = pbx
  }

  /** Somebody calls a queue or a ring group, by its number, and is patient. */
  call(group: string, from: Caller = 'stranger'): QueueCaller {
    const leg = offHook(this.#pbx.exchange, findCaller(this.#pbx, from), { number: group, name: '' })
    dial(this.#pbx.exchange, leg, group)
    return { uid: leg.uid, hangUp: () => leg.end() }
  }

  /** Somebody's place in a ring group, by its number. */
  member(extension: string) {
    const set = (group: string, takesCalls: boolean) => {
      const groups = this.#pbx.exchange.findPerson(extension)?.ringGroups
      if (!groups?.has(group)) throw new Error(`${extension} is no member of ${group}`)
      groups.set(group, { takesCalls, since: Date.now() })
      this.#pbx.exchange.serveWaiting()
    }
    return { join: (group: string) => set(group, true), leave: (group: string) => set(group, false) }
  }

  /** The figures of one queue or enhanced ring group, by its number, or of all "queues" or "ring groups". */
  figures(of: string) {
    const groups = of === 'queues' ? phoneQueues : of === 'ring groups' ? enhanced : [of]
    const isQueue = groups.every((group) => phoneQueues.includes(group))
    const state = isQueue ? stateOfQueues(this.#pbx, groups) : stateOfRingGroups(this.#pbx, groups)
    return { ...state, ...dayOf(callsOf(this.#pbx.centre, groups)) }
  }

  /** Every call of queues and ring groups, also those that have ended. */
  get calls(): readonly CentreCall[] {
    return this.#pbx.centre.calls.all
  }

  /** Adds so many agents at work, and so many callers who wait or talk in the ring group 602, for whom no phone rings. */
  crowd({ agents = 0, calls = 0 }): void {
    const { centre } = this.#pbx
    for (const [at, record] of crowd(agents).entries()) {
      const number = String(3000 + at)
      const agent = { id: `Agent/${number}`, number, pin: '', person: hire(record) }
      centre.agents.all.push(agent)
      centre.agents.login(agent)
      if (at % 5 === 0) centre.agents.pause(agent, 'Lunch')
    }
    const now = Date.now()
    for (let at = 0; at < calls; at++) {
      const joined = now - ((at * 37) % 3600) * 1000
      centre.calls.all.push({
        uid: `crowd-${at}`,
        group: '602',
        caller: { number: `0012025${String(at).padStart(6, '0')}`, name: '' },
        joined,
        rang: new Set(),
        ...(at % 3 === 0 && { member: '104', answered: joined + 5000 }),
      })
    }
  }
}
