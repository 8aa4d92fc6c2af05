// A conference that runs, in a fixed room or begun on the spot: its members, and the calls that bring more of them in.
import { randomUUID } from 'node:crypto'
import {
  BgJobState,
  CallCtype,
  CallNews,
  type AsyncReport,
  type ConferenceEvent,
  type ConferenceRecord,
} from '#ui/session/calls.wire.ts'
import type { Person } from '#sandbox/company/company.ts'
import { FIRST_INSTANT_CONFERENCE, rooms } from '#sandbox/company/numberPlan.ts'
import type { Party } from '#sandbox/company/outsiders.ts'
import { hunt } from './bridge.ts'
import { ringNumber } from './callees.ts'
import type { Exchange } from './exchange.ts'
import type { Leg, Place } from './legs/leg.ts'
import { Cause } from './legs/phone.ts'
import { TalkingMeter } from './media/talking.ts'

/** How long simulated members stay after the last real one. */
const LINGERING_MS = 30_000

interface Member {
  isMuted: boolean
  meter: TalkingMeter
}

export type JobReport = Omit<AsyncReport, 'action' | 'actionid'>

export class Conference implements Place {
  readonly uid = randomUUID()
  readonly number: string
  readonly name: string
  readonly members = new Map<Leg, Member>()
  /** The numbers that are called in and still ring: for each job's id, the function that calls it off. */
  readonly jobs = new Map<string, () => void>()
  readonly #exchange: Exchange
  readonly #dynamic: 0 | 1
  #lingering: NodeJS.Timeout | undefined

  constructor(exchange: Exchange, { number, name }: Party, dynamic: 0 | 1) {
    this.#exchange = exchange
    this.#dynamic = dynamic
    this.number = number
    this.name = name
    exchange.conferences.set(number, this)
    this.#tell({ type: 'event', event: CallNews.CONFERENCE_STARTED, ...this.record })
  }

  get record(): ConferenceRecord {
    const { uid, number, name } = this
    const participants = [...this.members.keys()].map((leg) => ({
      uid: leg.uid,
      cid: leg.party.number,
      cid_name: leg.party.name,
    }))
    return { uid, number, name, dynamic_conf: this.#dynamic, participants }
  }

  /** Takes a new call in. The call is reported to have joined, and then to be a conference call. */
  join(leg: Leg): void {
    leg.meet(this)
    leg.connect()
    Object.assign(leg.record, { confid: this.uid, dynamic_conf: this.#dynamic })
    leg.report('event_call_updated')
    this.absorb(leg)
  }

  /** Makes a connected call a part of the conference. */
  absorb(leg: Leg): void {
    const { uid, number, name } = this
    leg.place = this
    this.members.set(leg, { isMuted: false, meter: new TalkingMeter() })
    const { number: num, name: memberName } = leg.party
    this.#tell({ ...this.#about(leg), event: CallNews.MEMBER_JOINED, number, num, name: memberName })
    Object.assign(leg.record, {
      confid: uid,
      dynamic_conf: this.#dynamic,
      ctype: CallCtype.CONFERENCE,
      connectedNum: number,
      connectedName: name,
    })
    leg.report('event_call_updated')
    // The new member is told who is muted, since the lists of members don't say it.
    for (const [other, { isMuted }] of this.members)
      if (isMuted) leg.tell({ ...this.#about(other), event: CallNews.MEMBER_MUTED, mute: 1 })
  }

  /** Calls a number in, and reports how that goes. */
  callIn(number: string, report: (progress: JobReport) => void): void {
    const id = randomUUID()
    const say = (state: number, text: string) =>
      report({ async_req_type: 1, conf_number: this.number, number, id, state, state_text: text })
    const failed = (cause: Cause) => {
      this.jobs.delete(id)
      say(BgJobState.FAILED, cause === Cause.UNKNOWN_NUMBER ? 'destination_not_recognized' : cause.text)
    }
    const answered = (leg: Leg) => {
      this.jobs.delete(id)
      say(BgJobState.COMPLETED, 'Answered')
      this.join(leg)
    }

    say(BgJobState.DIALING, 'Dialing')
    const callees = ringNumber(this.#exchange, number, { number: this.number, name: this.name })
    if (!Array.isArray(callees)) {
      failed(callees)
      return
    }
    const callOff = hunt(callees, { answered, failed })
    this.jobs.set(id, () => {
      callOff()
      failed(Cause.HUNG_UP)
    })
    say(BgJobState.RINGING, 'Ringing')
  }

  mute(leg: Leg, isMuted: boolean): void {
    const member = this.members.get(leg)
    if (!member) return
    member.isMuted = isMuted
    this.#tell({ ...this.#about(leg), event: CallNews.MEMBER_MUTED, mute: isMuted ? 1 : 0 })
  }

  heardBy(leg: Leg): Leg[] {
    return [...this.members].flatMap(([other, { isMuted }]) => (other === leg || isMuted ? [] : [other]))
  }

  listen(leg: Leg): void {
    const { isMuted, meter } = this.members.get(leg) ?? {}
    if (!meter?.follow(leg.sound, !isMuted && !leg.phone?.isHolding)) return
    this.#tell({
      ...this.#about(leg),
      event: CallNews.MEMBER_TALKING,
      talking: meter.isTalking ? 'on' : 'off',
    })
  }

  left(leg: Leg): void {
    this.members.delete(leg)
    this.#tell({ ...this.#about(leg), event: CallNews.MEMBER_LEFT })
    clearTimeout(this.#lingering)
    if (this.members.size === 0) this.#finish()
    else this.#lingering = setTimeout(() => this.#sendHome(), LINGERING_MS).unref()
  }

  #sendHome(): void {
    const legs = [...this.members.keys()]
    if (legs.some(({ isAttended }) => isAttended)) return
    for (const leg of legs) if (!leg.isScenery) leg.end()
  }

  #finish(): void {
    for (const callOff of this.jobs.values()) callOff()
    this.#exchange.conferences.delete(this.number)
    this.#tell({ type: 'event', event: CallNews.CONFERENCE_FINISHED, uid: this.uid })
  }

  #about(leg: Leg) {
    return { type: 'event', uid: this.uid, participant_uid: leg.uid } as const
  }

  #tell(event: ConferenceEvent): void {
    this.#exchange.pbx.clients.tell(event)
  }
}

/** The conference of a number, for somebody who is about to join it: in an empty room it begins with that. */
export function findConference(exchange: Exchange, number: string): Conference | undefined {
  const room = rooms.find((candidate) => candidate.number === number)
  return exchange.conferences.get(number) ?? (room && new Conference(exchange, room, 0))
}

/** The number and name that the host's conference would get now. */
export function nextInstantConference(exchange: Exchange, host: Person): Party {
  let number = FIRST_INSTANT_CONFERENCE
  while (exchange.conferences.has(String(number))) number++
  return { number: String(number), name: `${host.name}’s conference` }
}

export function startInstantConference(exchange: Exchange, host: Person): Conference {
  return new Conference(exchange, nextInstantConference(exchange, host), 1)
}
