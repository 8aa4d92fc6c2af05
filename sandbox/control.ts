// What tests in the same process use to make the servers misbehave or speak.
import { RELOAD_EVENT, type ProxyEvent } from '#ui/session/cvproxy.wire.ts'
import type { Person } from './company/company.ts'
import { CallControl } from './control/calls.ts'
import { CentreControl } from './control/centre.ts'
import { ChatControl } from './control/chat.ts'
import { CrmControl } from './control/crm.ts'
import { MeetingControl } from './control/meetings.ts'
import { SmsControl } from './control/sms.ts'
import { VoicemailControl } from './control/voicemail.ts'
import type { Pbx } from './pbx.ts'
import type { Fault, FaultList } from './server/faults.ts'
import type { NameServer, ServiceTarget } from './server/nameServer.ts'
import { settingsOf, type Settings } from './services/company/configuration.ts'
import { makerRecordsOf, type MakerRecords } from './services/maker/maker.ts'
import { releasesOf, type UpdateOffer } from './services/maker/updates.ts'

export class Control {
  readonly chat: ChatControl
  readonly calls: CallControl
  readonly centre: CentreControl
  readonly crm: CrmControl
  readonly meetings: MeetingControl
  readonly sms: SmsControl
  readonly voicemail: VoicemailControl
  readonly #pbx: Pbx
  readonly #faults: FaultList
  readonly #names: NameServer

  constructor(pbx: Pbx, faults: FaultList, names: NameServer) {
    this.calls = new CallControl(pbx)
    this.centre = new CentreControl(pbx, faults)
    this.crm = new CrmControl(pbx)
    this.meetings = new MeetingControl(pbx)
    this.sms = new SmsControl(pbx)
    this.voicemail = new VoicemailControl(pbx)
    this.chat = new ChatControl(pbx)
    this.#pbx = pbx
    this.#faults = faults
    this.#names = names
  }

  /** What has arrived at the maker's servers, and the soft brand that they hold; to read and to change in place. */
  get maker(): MakerRecords {
    return makerRecordsOf(this.#pbx)
  }

  /** Brings a fault about from the next connection or frame on; returns a function that lifts it. */
  addFault(fault: Fault): () => void {
    return this.#faults.add(fault)
  }

  /** The next request of this action is refused and changes nothing. */
  refuseOnce(action: string): void {
    this.#pbx.toRefuse.add(action)
  }

  clearFaults(): void {
    this.#faults.clear()
  }

  /** Cuts a user's links, as a dying network does. */
  disconnect(email: string): void {
    for (const client of this.#pbx.clients.of(this.#find(email))) client.line.cut()
  }

  /** A user's links go dead, which no end notices by itself. */
  silence(email: string): void {
    for (const client of this.#pbx.clients.of(this.#find(email))) client.line.silence()
  }

  /** The proxy goes down for a moment and forgets its links. Who was signed in can come back with their token. */
  restart(ms: number): void {
    const lift = this.#faults.add({ kind: 'refuse' })
    for (const client of this.#pbx.clients) client.line.cut()
    setTimeout(lift, ms).unref()
  }

  /** Sends a user's clients a text, whatever it is. */
  pushText(email: string, text: string): void {
    for (const client of this.#pbx.clients.of(this.#find(email))) client.line.send(text, 'text')
  }

  /** Where the client proxies of the company's domain are from now on; none at all for an empty list. */
  announce(targets: ServiceTarget[]): void {
    this.#names.targets = targets
  }

  /** The access tokens that a user has for the REST API are refused from now on. */
  expireRestTokens(email: string): void {
    this.#pbx.restTokens.expire(this.#find(email))
  }

  /** The administrator changes what is named, before a sign-in or after it. Who is signed in is told to reload. */
  configure({ fields, options, features, services, ...rest }: Partial<Settings>): void {
    const settings = Object.assign(settingsOf(this.#pbx), rest, { isChanged: true })
    Object.assign(settings.fields, fields)
    Object.assign(settings.options, options)
    Object.assign(settings.features, features)
    Object.assign(settings.services, services)
    this.#pbx.clients.tell({ type: 'event', event: RELOAD_EVENT })
  }

  /** From the next check on, the update server offers a newer version of the desktop program. */
  offerUpdate(offer: UpdateOffer = {}): void {
    releasesOf(this.#pbx).offer = offer
  }

  /** Sends an event to a user's clients. */
  push(email: string, event: ProxyEvent): void {
    this.#pbx.clients.tell(event, this.#find(email))
  }

  /** Finds somebody who is signed in. For anybody else it throws, since the test would wait for ever. */
  #find(email: string): Person {
    const person = this.#pbx.company.findAccount(email)
    if (!person || this.#pbx.clients.of(person).length === 0) throw new Error(`${email} is not signed in`)
    return person
  }
}
