// Decides what becomes of a dialled number.
import { AccountEvents, type CallerIdEvent, type DndEvent } from '#ui/session/account.wire.ts'
import type { Person } from '#sandbox/company/company.ts'
import { accessCodes, ivrs, queues, ringGroups, rooms } from '#sandbox/company/numberPlan.ts'
import { anonymous, type Party } from '#sandbox/company/outsiders.ts'
import { ringFor } from './bridge.ts'
import { partyOf, ringNumber, ringSimulated } from './callees.ts'
import { findConference } from './conference.ts'
import type { EmergencyLocation, Exchange } from './exchange.ts'
import { findGroup } from './groups.ts'
import { Leg } from './legs/leg.ts'
import { Cause, type Phone } from './legs/phone.ts'
import { talking } from './media/voices.ts'
import { pickUp } from './parking.ts'
import { takeMessage } from './takeMessage.ts'
import { WaitingCaller } from './waitingCaller.ts'

/** What may stand before a number: the code of a caller ID or of a project. */
const PREFIX = /^\*(65|212)\*\+?\d+\*/
const ANNOUNCEMENT_MS = 3000

/** Places a call from a user's phone. */
export function placeCall(
  exchange: Exchange,
  person: Person,
  phone: Phone,
  dialled: string,
  location: EmergencyLocation,
): Leg {
  exchange.lastDialled.set(person, { number: dialled, isSoftphone: phone.sipCallId !== undefined, location })
  const number = dialled.replace(PREFIX, '')
  const party = takeCallerId(exchange, person)
  const leg = new Leg(exchange, { party, person, other: describe(exchange, number), incoming: 0 }, phone)
  // Dialling waits a moment: whoever places the call has to get the leg before they can hear of its end.
  queueMicrotask(() => exchange.legs.has(leg.uid) && dial(exchange, leg, number))
  return leg
}

/** Connects a leg that has no other party with a number. */
export function dial(exchange: Exchange, caller: Leg, number: string): void {
  caller.meet(describe(exchange, number))
  const conference = findConference(exchange, number)
  const parked = exchange.parked.get(Number(number))
  const group = findGroup(exchange, number, caller.uid)
  if (conference) conference.join(caller)
  else if (parked) pickUp(caller, parked)
  else if (group) new WaitingCaller(exchange, caller, group)
  else if (number.startsWith('*')) dialAccessCode(exchange, caller, number.slice(1))
  else callNumber(exchange, caller, number)
}

function callNumber(exchange: Exchange, caller: Leg, number: string): void {
  const callees = ringNumber(exchange, number, caller.party)
  const person = exchange.findPerson(number)
  const failed = (cause: Cause) => {
    const isForMailbox = cause === Cause.NO_ANSWER && !caller.consultation
    if (person && isForMailbox) takeMessage(exchange, caller, person)
    else caller.abandon(cause)
  }
  if (Array.isArray(callees)) ringFor(caller, callees, failed)
  else failed(callees)
}

function describe(exchange: Exchange, number: string): Party {
  const named =
    exchange.findPerson(number) ??
    exchange.conferences.get(number) ??
    ringGroups.find(({ ext }) => ext === number) ??
    [...rooms, ...queues, ...ivrs].find((entry) => entry.number === number)
  return { number, name: named?.name ?? '' }
}

function takeCallerId({ pbx }: Exchange, person: Person): Party {
  const { block, next } = person.callerIdBlock
  if (next) {
    person.callerIdBlock = { block, next: 0 }
    const event: CallerIdEvent = { type: 'event', event: AccountEvents.CALLER_ID, ...person.callerIdBlock }
    pbx.clients.tell(event, person)
  }
  return block || next ? anonymous : partyOf(person)
}

function dialAccessCode(exchange: Exchange, caller: Leg, code: string): void {
  const personAfter = (prefix: string) =>
    code.startsWith(prefix) ? exchange.findPerson(code.slice(prefix.length)) : undefined
  const mailbox = personAfter(accessCodes.cmd_vm_transfer)
  const monitored = personAfter(accessCodes.cmd_monitoring)
  if (mailbox) takeMessage(exchange, caller, mailbox)
  else if (monitored) monitor(exchange, caller, monitored)
  else if (Object.values(accessCodes).includes(code)) announce(exchange, caller, code)
  else caller.abandon(Cause.UNKNOWN_NUMBER)
}

/** Has a voice confirm a code, and hangs up. Only the codes for do-not-disturb change anything here. */
function announce(exchange: Exchange, caller: Leg, code: string): void {
  const { person } = caller
  if (person && (code === accessCodes.cmd_dnd_on || code === accessCodes.cmd_dnd_off)) {
    person.dnd = code === accessCodes.cmd_dnd_on ? 1 : 0
    const event: DndEvent = {
      type: 'event',
      event: AccountEvents.DND,
      extension: person.extension,
      dnd: person.dnd,
    }
    exchange.pbx.clients.tell(event)
  }
  const script = { answersAfter: 0, endsAfter: ANNOUNCEMENT_MS }
  const party = { number: `*${code}`, name: '' }
  ringFor(caller, [ringSimulated(exchange, party, caller.party, talking(code), script)])
}

/** Lets somebody listen in on a person's call without being heard. */
function monitor(exchange: Exchange, listener: Leg, person: Person): void {
  const call = exchange.legsOf(person).find(({ isConnected }) => isConnected)
  if (!call) {
    listener.abandon(Cause.UNAVAILABLE)
    return
  }
  const stop = () => listener.abandon(Cause.HUNG_UP)
  call.once('ended', stop)
  listener.place = {
    heardBy: () => [call, ...(call.place?.heardBy?.(call) ?? [])],
    left: () => call.off('ended', stop),
  }
  listener.connect()
}
