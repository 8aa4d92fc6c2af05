// The phone calls of queues and ring groups. All figures about calls are sums over these.
import { EventEmitter } from 'node:events'
import type { Party } from '#sandbox/company/outsiders.ts'
import type { Exchange } from '#sandbox/telephony/exchange.ts'
import type { WaitingCaller } from '#sandbox/telephony/waitingCaller.ts'
import type { Centre } from './centre.ts'

/** Times are milliseconds since the epoch. */
export interface CentreCall {
  /** The id of the caller's leg. */
  readonly uid: string
  /** The number of the queue or ring group. */
  readonly group: string
  readonly caller: Party
  readonly joined: number
  /** The extensions of the members whose phones have rung for it. */
  readonly rang: Set<string>
  /** The extension of the one who has taken it. */
  member?: string
  /** The id of the agent who has taken it from a queue. */
  agent?: string | undefined
  /** The id of the member's call in the call history. */
  cdrUid?: string
  answered?: number
  /** When they had finished speaking, or the caller gave up. */
  ended?: number
}

/** The calls. Each event comes once the call's record says what has happened. */
export class CentreCalls extends EventEmitter<{
  joined: [CentreCall]
  answered: [CentreCall]
  ended: [CentreCall]
}> {
  /** All calls in the order in which they came, also those that have ended. */
  readonly all: CentreCall[]
  readonly #waiting = new Map<WaitingCaller, CentreCall>()

  constructor(exchange: Exchange, past: CentreCall[] = []) {
    super()
    this.all = past
    exchange.on('joinedLine', (waiting) => this.#join(waiting))
    exchange.on('leftLine', (waiting) => this.#leaveLine(waiting))
  }

  /** The calls that wait or are spoken in. */
  get live(): CentreCall[] {
    return this.all.filter(({ ended }) => ended === undefined)
  }

  #join(waiting: WaitingCaller): void {
    const { leg, group, since, rang } = waiting
    // An agent who hands a caller on leaves the call only later, so the earlier call ends here.
    for (const call of this.live) if (call.uid === leg.uid) this.#end(call)
    const call: CentreCall = { uid: leg.uid, group: group.number, caller: leg.party, joined: since, rang }
    this.#waiting.set(waiting, call)
    this.all.push(call)
    this.emit('joined', call)
  }

  #leaveLine(waiting: WaitingCaller): void {
    const call = this.#waiting.get(waiting)
    if (!call) return
    this.#waiting.delete(waiting)
    const { leg, member } = waiting
    if (!member?.person) {
      this.#end(call)
      return
    }
    const { person, record } = member
    const { agent, cdr_uid: cdrUid } = record
    Object.assign(call, { member: person.extension, agent: agent?.id, cdrUid, answered: Date.now() })
    this.emit('answered', call)
    for (const party of [leg, member]) party.once('ended', () => this.#end(call))
  }

  #end(call: CentreCall): void {
    if (call.ended !== undefined) return
    call.ended = Date.now()
    this.emit('ended', call)
  }
}

/** Tells agents of each step of a queue's calls. */
export function tellOfCalls(centre: Centre): void {
  const { calls } = centre
  const isOfQueue = ({ group }: CentreCall) => centre.findQueue(group) !== undefined
  calls.on('joined', (call) => {
    const { uid, group: queue, caller } = call
    if (isOfQueue(call)) centre.tell('queue_join', { uid, queue, caller_id: caller.number })
    centre.changed()
  })
  calls.on('answered', (call) => {
    if (isOfQueue(call)) centre.tell('queue_answer', { uid: call.uid, agent: call.agent ?? '' })
    centre.changed()
  })
  calls.on('ended', (call) => {
    if (isOfQueue(call)) centre.tell('queue_left', { uid: call.uid })
    centre.changed()
  })
}
