// One party's part in a call. It lasts while its phone and its other end change; a user's clients hear of every step.
import { randomUUID } from 'node:crypto'
import { EventEmitter } from 'node:events'
import {
  CallCtype,
  CallField,
  CallNews,
  CallState,
  type Device,
  type CallDtmfEvent,
  type CallEvent,
  type CallRecord,
  type CallRecordingEvent,
  type CallStateEvent,
  type ConferenceEvent,
} from '#ui/session/calls.wire.ts'
import { speakOfCall } from '#sandbox/accent/accent.ts'
import type { CallReport } from '#sandbox/accent/calls.ts'
import type { Person } from '#sandbox/company/company.ts'
import type { Party } from '#sandbox/company/outsiders.ts'
import type { Exchange } from '#sandbox/telephony/exchange.ts'
import { Cause, type Phone } from './phone.ts'

/** Where a leg is: with one other, in a conference, parked, or waiting for an answer. */
export interface Place {
  /** The legs that a leg hears in this place; without it there are none. */
  heardBy?(leg: Leg): Leg[]
  /** The one other party, where there is one. */
  opposite?(leg: Leg): Leg | undefined
  /** Called when a leg that rang in this place has answered. */
  answered?(leg: Leg): void
  /** Called at every beat of the clock, when the leg's `sound` is new. */
  listen?(leg: Leg): void
  left(leg: Leg, cause: Cause): void
}

/** An attended transfer: the leg speaks with its target, and the other party waits. */
export interface Consultation {
  readonly waiting: Leg
  /** Goes back to the party who waits. */
  cancel(): void
  /** Does the same because the target has gone or can't be reached. */
  fail(cause: Cause): void
  /** Connects the party who waits with the target. */
  handOver(): void
}

export interface LegOptions {
  /** Who is at this end. */
  party: Party
  /** The user whose call it is. */
  person?: Person
  other: Party
  incoming: 0 | 1
  details?: Partial<Pick<CallRecord, 'uid' | 'state' | 'sip_call_id' | 'agent' | 'erg' | 'did_called'>>
  /** Whether the call stays with the agent after its end, who then says how it went. */
  hasWrapUp?: boolean
  /** The kind of phone that rings for it; without it all do. */
  device?: Device | undefined
}

const LONGEST_EXTENSION = 5

/** How long an agent may take to say how a call went, and how long simulated ones do. */
const [WRAP_UP_MS, SIMULATED_WRAP_UP_MS] = [60_000, 5000]

export class Leg extends EventEmitter<{ ended: [Cause] }> {
  readonly party: Party
  readonly person: Person | undefined
  readonly record: CallRecord
  readonly device: Device | undefined
  /** Every key that was pressed at this end. */
  keys = ''
  /** Whether the call is only there to be looked at. It needs no sound while there is no other call. */
  isScenery = false
  phone: Phone | undefined
  place: Place | undefined
  consultation: Consultation | undefined
  /** What its phone has sent for this beat of the clock. */
  sound: Int16Array | undefined
  /** When the call was answered, in milliseconds since the epoch. */
  connectedAt: number | undefined
  /** Whether somebody real was at this end when it was connected. */
  wasAttended = false
  /** With whom it was first connected; a transfer doesn't change that. */
  firstParty: Party | undefined
  readonly #exchange: Exchange
  readonly #hasWrapUp: boolean
  #ringing: Phone[] = []
  /** What follows once one of the ringing phones has answered or refused. */
  #outcome = { answered: () => {}, failed: (_cause: Cause) => {} }

  constructor(exchange: Exchange, options: LegOptions, phone?: Phone) {
    super()
    const { party, person, other, incoming, details, hasWrapUp = false, device } = options
    this.#exchange = exchange
    this.#hasWrapUp = hasWrapUp
    // The party is copied, since it gets an id for the CRMs with its first agent.
    this.party = { ...party }
    this.person = person
    this.device = device
    this.record = {
      uid: randomUUID(),
      cdr_uid: randomUUID(),
      number: person?.extension ?? party.number,
      state: incoming ? CallState.RINGING : CallState.DIALING,
      ctype: CallCtype.REGULAR,
      connectedNum: other.number,
      connectedName: other.name,
      incoming,
      time: Math.floor(Date.now() / 1000),
      callrecord: 0,
      ...details,
    }
    this.#tieToCrms(other)
    exchange.legs.set(this.uid, this)
    if (phone) this.#use(phone)
    this.report('event_call_started')
  }

  get uid(): string {
    return this.record.uid
  }

  get isConnected(): boolean {
    return this.record.state === CallState.CONNECTED
  }

  /** Whether anybody real is at this end. */
  get isAttended(): boolean {
    return this.phone?.sipCallId !== undefined || this.#exchange.isPresent(this.person)
  }

  get opposite(): Leg | undefined {
    return this.place?.opposite?.(this)
  }

  /** The phones that ring for this leg. */
  get ringing(): readonly Phone[] {
    return this.#ringing
  }

  /**
   * Makes phones ring. The first to answer carries the leg from then on, in place of its earlier phone. If one refuses,
   * all stop.
   */
  ring(phones: Phone[], answered: () => void, failed: (cause: Cause) => void): void {
    this.#stopRinging(Cause.HUNG_UP)
    this.#outcome = { answered, failed }
    for (const phone of phones) this.ringToo(phone)
  }

  /** Makes one more phone ring beside the others. */
  ringToo(phone: Phone): void {
    const { answered, failed } = this.#outcome
    const drop = () => (this.#ringing = this.#ringing.filter((other) => other !== phone))
    this.#ringing.push(phone)
    phone.once('answered', () => {
      drop()
      this.#stopRinging(Cause.ANSWERED_ELSEWHERE)
      this.#use(phone)
      answered()
    })
    phone.once('ended', (cause) => {
      if (drop().length > 0 && cause === Cause.LOST) return
      this.#stopRinging(cause)
      failed(cause)
    })
  }

  connect(): void {
    if (this.isConnected) return
    this.connectedAt = Date.now()
    this.wasAttended = this.isAttended
    this.firstParty = { number: this.record.connectedNum, name: this.record.connectedName }
    this.record.state = CallState.CONNECTED
    this.phone?.connect?.()
    this.report('event_call_connected')
  }

  /** Notes who is at the other end. */
  meet(other: Party): void {
    const { record } = this
    const { number, name } = other
    if (record.connectedNum === number && record.connectedName === name) {
      // An agent's call to a customer has its id for the CRMs already when the customer answers, who then gets the
      // same.
      other.crmCallId ??= record.crm_call_id
      return
    }
    Object.assign(record, { connectedNum: number, connectedName: name, ctype: CallCtype.REGULAR })
    delete record.confid
    delete record.dynamic_conf
    this.#tieToCrms(other)
    this.report('event_call_updated')
  }

  press(digit: string): void {
    this.keys += digit
    const other = this.opposite
    other?.tell({ type: 'event', event: CallNews.DTMF, uid: other.uid, [CallField.DIGIT]: digit })
  }

  /** Leaves the other party or the conference, and stays on the line. */
  leave(cause: Cause = Cause.HUNG_UP): void {
    const { place } = this
    this.place = undefined
    place?.left(this, cause)
  }

  /** Called when the other end has gone, or can't be reached. */
  abandon(cause: Cause): void {
    if (this.consultation) this.consultation.fail(cause)
    else this.end(cause)
  }

  end(cause: Cause = Cause.HUNG_UP): void {
    if (!this.#exchange.legs.delete(this.uid)) return
    this.consultation?.handOver()
    this.#stopRinging(cause)
    this.#putDown(cause)
    if (this.#hasWrapUp && this.isConnected) this.#beginWrapUp()
    else this.report('event_call_finished')
    this.leave(cause)
    this.emit('ended', cause)
    this.#exchange.emit('ended', this, cause)
  }

  report(event: CallEvent['event']): void {
    this.#report({ type: 'event', event, ...this.record })
  }

  /** Tells the user's clients. What their phone shows to colleagues may have changed at the same time. */
  tell(event: CallEvent | CallDtmfEvent | CallRecordingEvent | CallStateEvent | ConferenceEvent): void {
    if (!this.person) return
    this.#exchange.pbx.clients.tell(event, this.person)
    this.#exchange.showPhone(this.person)
  }

  #report(report: CallReport): void {
    for (const each of speakOfCall(report, this.record)) this.tell(each)
  }

  /**
   * Gives an agent's call with somebody outside the id by which CRMs know it. The caller keeps it for as long as they
   * are on the line.
   */
  #tieToCrms(other: Party): void {
    const { record, person } = this
    delete record.crm_call_id
    if (!person?.account.agent || other.number.length <= LONGEST_EXTENSION) return
    record.crm_call_id = other.crmCallId ??= randomUUID()
    this.#exchange.customerCalls.set(record.cdr_uid, record.crm_call_id)
  }

  #beginWrapUp(): void {
    const { uid, record, isAttended } = this
    const agentId = record.agent?.id
    if (agentId) this.#exchange.beginWrapUp(agentId, isAttended ? WRAP_UP_MS : SIMULATED_WRAP_UP_MS, this)
    this.#report({ type: 'event', event: CallNews.STATE, uid, callState: CallState.WRAP_UP })
  }

  #use(phone: Phone): void {
    this.#putDown(Cause.ANSWERED_ELSEWHERE)
    this.phone = phone
    if (phone.sipCallId) this.record.sip_call_id = phone.sipCallId
    else delete this.record.sip_call_id
    phone
      .removeAllListeners()
      .on('ended', (cause) => this.end(cause))
      .on('key', (digit) => this.press(digit))
      .on('hold', () => this.person && this.#exchange.showPhone(this.person))
    this.#exchange.carrySound()
  }

  #putDown(cause: Cause): void {
    this.phone?.removeAllListeners().hangUp(cause)
  }

  #stopRinging(cause: Cause): void {
    for (const phone of this.#ringing.splice(0)) phone.removeAllListeners().hangUp(cause)
  }
}
