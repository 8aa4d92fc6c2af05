// One call on a softphone: its SIP dialog and its audio.
import { randomUUID } from 'node:crypto'
import { askedInCalls, ringsAsSound, sipRefusal } from '#sandbox/accent/sip.ts'
import type { Party } from '#sandbox/company/outsiders.ts'
import { Cause, Phone } from '#sandbox/telephony/legs/phone.ts'
import { AudioLink } from '#sandbox/telephony/media/audioLink.ts'
import { ringTone } from '#sandbox/telephony/media/voices.ts'
import type { SipConnection } from './connection.ts'
import {
  CONTACT,
  headOf,
  HOST,
  hostIn,
  uriIn,
  userIn,
  type Content,
  type Dialog,
  type Headers,
  type SipMessage,
} from './message.ts'

/** How long a call outlasts its connection: its user may come back and hang it up. */
const ORPHAN_MS = 60_000

const OPPOSITE_DIRECTIONS: Record<string, string> = { sendonly: 'recvonly', recvonly: 'sendonly' }
const DIRECTION = /^a=(sendrecv|sendonly|recvonly|inactive)/gm

interface CallDialog extends Dialog {
  /** The address to which the PBX's requests go. */
  target: string
}

export interface Invitation {
  from: Party
  /** The id by which the client proxy reports the call. */
  uid: string
  answersItself: boolean
}

export class Softphone extends Phone {
  override readonly sipCallId: string
  #connection: SipConnection
  readonly #dialog: CallDialog
  /** The phone's own request, if the call was placed on it. */
  readonly #placed: SipMessage | undefined
  /** The transaction of the PBX's INVITE. Its CANCEL, and the ACK of a refusal, have the same. */
  readonly #branch = randomUUID()
  #state: 'preparing' | 'ringing' | 'up' | 'over' = 'preparing'
  #sequence = 1
  #audio: AudioLink | undefined
  #description = ''
  #orphanTimer: NodeJS.Timeout | undefined
  #ringsAsSound = false
  #wasAsked = false
  /** The transaction in which the phone has to describe its sound anew, until it has. */
  #openQuestion: string | undefined

  /** Takes a call that the user places. It is handed on to `route` when it can be answered without waiting. */
  static takeCall(connection: SipConnection, invite: SipMessage, route: (phone: Phone) => void): void {
    const dialog = {
      callId: invite.callId,
      local: `${invite.header('To')};tag=${connection.tag}`,
      remote: invite.header('From'),
      target: uriIn(invite.header('Contact')),
    }
    const phone = new Softphone(connection, dialog, invite)
    connection.respond(invite, 100)
    void phone.#prepare(
      (audio) => audio.answer(invite.body),
      () => route(phone),
    )
  }

  /** Rings the phone for a call to its user. */
  static ring(connection: SipConnection, { from, uid, answersItself }: Invitation): Softphone {
    const user = encodeURIComponent(from.number || 'anonymous')
    const phone = new Softphone(connection, {
      callId: randomUUID(),
      local: `${JSON.stringify(from.name)} <sip:${user}@${HOST}>;tag=${connection.tag}`,
      remote: `<sip:${connection.person?.extension}@${HOST}>`,
      target: connection.binding?.contact ?? '',
    })
    const headers: Headers = [CONTACT, ['x-varnok-id', uid]]
    if (answersItself) headers.push(['Call-Info', `<sip:${HOST}>;answer-after=0`])
    void phone.#prepare(
      (audio) => audio.offer(),
      () => phone.#request('INVITE', phone.#branch, { headers, sdp: phone.#description }),
    )
    return phone
  }

  private constructor(connection: SipConnection, dialog: CallDialog, placed?: SipMessage) {
    super()
    this.sipCallId = dialog.callId
    this.#connection = connection
    this.#dialog = dialog
    this.#placed = placed
    connection.calls.set(dialog.callId, this)
  }

  override ringBack(): void {
    const placed = this.#placed
    if (!placed || this.#state !== 'ringing') return
    this.#ringsAsSound = ringsAsSound(userIn(placed.uri))
    if (!this.#ringsAsSound) this.#connection.respond(placed, 180, { headers: [CONTACT] })
    else this.#connection.respond(placed, 183, { headers: [CONTACT], sdp: this.#description })
  }

  override connect(): void {
    if (!this.#placed || this.#state !== 'ringing') return
    this.#state = 'up'
    this.#connection.respond(this.#placed, 200, { headers: [CONTACT], sdp: this.#description })
  }

  hangUp({ status }: Cause): void {
    const state = this.#state
    if (state === 'over') return
    const isCancelled = state === 'ringing' && !this.#placed
    if (isCancelled) this.#request('CANCEL', this.#branch)
    else if (state === 'up') this.#sayGoodbye()
    else if (this.#placed) this.#connection.respond(this.#placed, sipRefusal(status))
    this.#close()
    // After a CANCEL, the phone still answers the INVITE, so the call has to be known until then.
    if (!isCancelled) this.#forget()
  }

  speak(): Int16Array | undefined {
    return this.#audio?.receive()
  }

  hear(frame: Int16Array): void {
    if (this.#state === 'up') this.#audio?.send(frame)
    else if (this.#state === 'ringing' && this.#ringsAsSound) this.#audio?.send(ringTone)
  }

  take(message: SipMessage): void {
    if (message.status) {
      if (message.method !== 'INVITE' || message.status < 200) return
      const question = this.#openQuestion
      // A phone repeats its answer to the call itself until that is confirmed.
      if (question && message.header('Via').includes(question)) this.#takeNewDescription(message, question)
      else this.#takeOutcome(message)
    } else if (message.method === 'BYE') this.#takeGoodbye(message)
    else if (message.method === 'CANCEL') this.#takeCancel(message)
    else if (message.method === 'INVITE') void this.#takeNewOffer(message)
    else if (message.method === 'INFO') this.#takeKey(message)
    else if (message.method !== 'ACK') this.#connection.respond(message, 405)
    else if (this.#placed) this.#ask()
  }

  /** Goes on over another connection, if that brings back the same phone. */
  follow(connection: SipConnection): void {
    const isSamePhone = hostIn(this.#dialog.target) === hostIn(connection.binding?.contact ?? '')
    if (!this.#orphanTimer || !isSamePhone) return
    clearTimeout(this.#orphanTimer)
    this.#orphanTimer = undefined
    this.#connection = connection
    connection.calls.set(this.sipCallId, this)
  }

  /** Cuts the call's sound, until the phone asks for another way through the network. */
  loseVoice(): void {
    this.#audio?.loseWay()
  }

  loseConnection(): void {
    this.#openQuestion = undefined
    if (this.#state === 'up') this.#orphanTimer = setTimeout(() => this.#end(Cause.LOST), ORPHAN_MS).unref()
    else this.#end(Cause.LOST)
  }

  async #prepare(describe: (audio: AudioLink) => Promise<string>, goOn: () => void): Promise<void> {
    const audio = await AudioLink.open()
    const description = await describe(audio).catch(() => undefined)
    this.#audio = audio
    if (this.#state === 'over') audio.close()
    else if (description === undefined) this.#end(Cause.NO_AUDIO)
    else {
      this.#description = description
      this.#state = 'ringing'
      goOn()
    }
  }

  /** Takes the phone's final answer to the PBX's INVITE. */
  #takeOutcome(response: SipMessage): void {
    if (this.#placed || this.#state === 'up') return
    const isAccepted = response.status < 300
    this.#dialog.remote = response.header('To')
    this.#request('ACK', isAccepted ? randomUUID() : this.#branch)
    if (!isAccepted) {
      this.#forget()
      const cause = [Cause.BUSY, Cause.DECLINED].find(({ status }) => status === response.status)
      if (this.#close()) this.emit('ended', cause ?? Cause.UNAVAILABLE)
    } else if (this.#state === 'over') {
      // The phone has answered before it got the CANCEL, so the call is ended as any other.
      this.#sayGoodbye()
      this.#forget()
    } else {
      this.#state = 'up'
      this.#audio?.takeAnswer(response.body).catch(() => this.#end(Cause.NO_AUDIO))
      this.#ask()
      this.emit('answered')
    }
  }

  /** Asks the phone what other PBXs ask it during a call. */
  #ask(): void {
    if (this.#wasAsked) return
    this.#wasAsked = true
    for (const method of askedInCalls()) {
      const branch = randomUUID()
      if (method === 'INVITE') this.#openQuestion = branch
      this.#sequence++
      this.#request(method, branch, { headers: [CONTACT, ['Refer-To', `<sip:100@${HOST}>`]] })
    }
  }

  /** Takes the phone's answer to an INVITE without an offer: it is an offer itself, or a refusal. */
  #takeNewDescription(response: SipMessage, branch: string): void {
    this.#openQuestion = undefined
    if (response.status < 300) this.#request('ACK', randomUUID(), { sdp: this.#answerTo(response.body) })
    else this.#request('ACK', branch)
  }

  #takeGoodbye(request: SipMessage): void {
    this.#connection.respond(request, 200)
    this.#forget()
    if (this.#close()) this.emit('ended', Cause.HUNG_UP)
  }

  #takeCancel(request: SipMessage): void {
    this.#connection.respond(request, 200)
    if (this.#state !== 'up') this.#end(Cause.HUNG_UP)
  }

  /**
   * Takes a new offer within the call. Hold and resume change only the direction, so the last description serves as the
   * answer.
   */
  async #takeNewOffer(request: SipMessage): Promise<void> {
    if (this.#state !== 'up' || this.#openQuestion) {
      this.#connection.respond(request, this.#openQuestion ? 491 : 488)
      return
    }
    if (this.#audio?.asksForNewWay(request.body)) {
      const [origin = ''] = /^o=.*/m.exec(this.#description) ?? []
      // The audio link always goes both ways, whether the call is held or not.
      const offer = request.body.replace(DIRECTION, 'a=sendrecv')
      const answer = await this.#audio.findNewWay(offer).catch(() => undefined)
      if (answer === undefined) {
        this.#connection.respond(request, 488)
        return
      }
      this.#description = answer.replace(/^o=.*/m, origin)
    }
    const sdp = this.#answerTo(request.body)
    this.#connection.respond(request, 200, { headers: [CONTACT], sdp })
    this.emit('hold')
  }

  #answerTo(offer: string): string {
    // The audio's own direction comes last, and holds over the one that Firefox gives the whole session.
    const offered = [...offer.matchAll(DIRECTION)].at(-1)?.[1] ?? 'sendrecv'
    this.#description = this.#description
      .replace(DIRECTION, `a=${OPPOSITE_DIRECTIONS[offered] ?? offered}`)
      .replace(
        /^(o=\S+ \S+) (\d+)/m,
        (_, origin: string, version: string) => `${origin} ${Number(version) + 1}`,
      )
      // The PBX's offer left this open, and the phone's answer has settled it.
      .replace('a=setup:actpass', 'a=setup:passive')
    this.isHolding = offered === 'sendonly' || offered === 'inactive'
    return this.#description
  }

  #takeKey(request: SipMessage): void {
    this.#connection.respond(request, 200)
    const digit = /^Signal=\s*([\d*#])/m.exec(request.body)?.[1]
    if (digit) this.emit('key', digit)
  }

  #sayGoodbye(): void {
    this.#sequence++
    this.#request('BYE', randomUUID())
  }

  #request(method: string, branch: string, { headers = [], sdp }: Content = {}): void {
    const head = headOf(this.#dialog, branch, `${this.#sequence} ${method}`)
    this.#connection.request(method, this.#dialog.target, {
      headers: [...head, ...headers],
      ...(sdp && { sdp }),
    })
  }

  #end(cause: Cause): void {
    if (this.#state === 'over') return
    this.hangUp(cause)
    this.emit('ended', cause)
  }

  /** Closes the call, and gives whether it was still open. */
  #close(): boolean {
    if (this.#state === 'over') return false
    this.#state = 'over'
    clearTimeout(this.#orphanTimer)
    this.#audio?.close()
    return true
  }

  #forget(): void {
    this.#connection.calls.delete(this.sipCallId)
  }
}
