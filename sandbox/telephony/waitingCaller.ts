// Somebody who has called a queue or a ring group. They wait until one of its members takes them, or they give up.
import type { Person } from '#sandbox/company/company.ts'
import { bridge } from './bridge.ts'
import { ringAll } from './callees.ts'
import type { Exchange } from './exchange.ts'
import type { Callee, Group } from './groups.ts'
import type { Leg, Place } from './legs/leg.ts'
import { Cause } from './legs/phone.ts'

/** After this time, a member who has declined is rung again for the same caller. */
const RETRY_MS = 15_000
/** After this time a simulated caller gives up, so that none waits for ever. */
const PATIENCE_MS = 5 * 60_000

export class WaitingCaller {
  readonly leg: Leg
  readonly group: Group
  /** When the caller came, in milliseconds since the epoch. */
  readonly since = Date.now()
  /** The extensions of the members whose phones have rung for the caller. */
  readonly rang = new Set<string>()
  /** The member who has taken the caller. */
  member: Leg | undefined
  readonly #exchange: Exchange
  readonly #ringing = new Set<Leg>()
  readonly #tried = new Set<Person>()
  readonly #timer: NodeJS.Timeout

  constructor(exchange: Exchange, leg: Leg, group: Group) {
    this.#exchange = exchange
    this.leg = leg
    this.group = group
    this.#timer = setInterval(() => {
      this.#tried.clear()
      if (!leg.isAttended && Date.now() - this.since > PATIENCE_MS) leg.abandon(Cause.NO_ANSWER)
      exchange.serveWaiting()
    }, RETRY_MS).unref()
    leg.place = { left: () => this.#leave(Cause.HUNG_UP) }
    leg.phone?.ringBack?.()
    exchange.waiting.add(this)
    exchange.emit('joinedLine', this)
    exchange.serveWaiting()
  }

  /** Rings the members who are free now, beside those whose phones ring already. */
  ringMembers(): void {
    const isFree = ({ person }: Callee) =>
      this.#exchange.legsOf(person).length === 0 && !this.#tried.has(person)
    const place: Place = {
      opposite: () => this.leg,
      answered: (member) => this.#take(member),
      left: (member) => this.#ringing.delete(member),
    }
    const free = this.group.takers().filter(isFree)
    for (const member of ringAll(this.#exchange, free, this.leg.party, this.#ringing)) {
      if (member.person) {
        this.#tried.add(member.person)
        this.rang.add(member.person.extension)
      }
      member.place = place
      this.#ringing.add(member)
    }
  }

  #take(member: Leg): void {
    this.member = member
    this.#ringing.delete(member)
    bridge(member, this.leg)
    this.#leave(Cause.ANSWERED_ELSEWHERE)
  }

  #leave(cause: Cause): void {
    clearInterval(this.#timer)
    this.#exchange.waiting.delete(this)
    for (const member of this.#ringing) member.end(cause)
    this.#exchange.emit('leftLine', this)
  }
}
