// The SMS server of one PBX: whose a conversation is, and the messages that go out and come in.
import { randomUUID } from 'node:crypto'
import {
  SMSActivationStatus,
  SMSErrors,
  SMSEvents,
  SMSMessageStatus,
  type SmsDid,
  type SmsServerEvents,
  type WireMessage,
} from '#ui/sms/sms.wire.ts'
import type { Person } from '#sandbox/company/company.ts'
import type { Pbx } from '#sandbox/pbx.ts'
import { ANSWERING_NUMBER, demoConversations } from './demo.ts'
import { matchContacts } from './matching.ts'
import {
  conversationId,
  toMessage,
  type Conversation,
  type SmsData,
  type SmsSettings,
  type Text,
} from './model.ts'

const DELIVERY_MS = 400
const ANSWER_MS = 1200

type Content = Pick<WireMessage, 'message' | 'message_type' | 'files'>

const smsSettingsOf = (pbx: Pbx): SmsSettings =>
  pbx.keep<SmsSettings>('sms settings', () => ({
    permission: SMSActivationStatus.ENABLED,
    flags: { delete_conversation: true, delete_message: true, send_mms: true },
    isDown: false,
    hasFunds: true,
    defaultNumbers: new Map(),
  }))

export class SmsServer {
  readonly #pbx: Pbx
  readonly settings: SmsSettings

  constructor(pbx: Pbx) {
    this.#pbx = pbx
    this.settings = smsSettingsOf(pbx)
  }

  /** The demo's conversations are written when somebody first asks for them: some tests want none. */
  get data(): SmsData {
    return this.#pbx.keep('sms', () => demoConversations(this.#pbx))
  }

  tick(): bigint {
    const now = BigInt(Date.now()) * 1_000_000n
    return (this.data.clock = (now > this.data.clock ? now : this.data.clock) + 1n)
  }

  numbersOf({ extension, smsNumbers: numbers = [] }: Person): { number: string; numbers: SmsDid[] } {
    const chosen = numbers.find(({ number }) => number === this.settings.defaultNumbers.get(extension))
    return { number: (chosen ?? numbers[0])?.number ?? '', numbers }
  }

  owns(person: Person, local: string): boolean {
    return this.numbersOf(person).numbers.some(({ number }) => number === local)
  }

  sees(person: Person, { local, formerOwner }: Conversation): boolean {
    return this.owns(person, local) || formerOwner === person.extension
  }

  tellConfiguration(person: Person): void {
    const config = { feature_flags: this.settings.flags, ...this.numbersOf(person) }
    const event = { type: 'event', event: SMSEvents.SMS_CONFIG, config } as const
    this.#pbx.clients.tell(event, person)
  }

  /** Notes that the conversation has changed, and tells every client that sees it. */
  announce<Name extends keyof SmsServerEvents>(
    conversation: Conversation,
    event: Name,
    fields: SmsServerEvents[Name],
  ): void {
    conversation.changedAt = this.tick()
    if (this.settings.isDown) return
    for (const client of this.#pbx.clients)
      if (this.sees(client.signIn.person, conversation)) client.send({ type: 'event', event, ...fields })
  }

  /** Gives the conversation of two numbers, and begins it if there is none. */
  open(local: string, remote: string): Conversation {
    const id = conversationId(local, remote)
    const known = this.data.conversations.get(id)
    if (known && !known.deleted) return known
    const contact_info = matchContacts(this.#pbx, local, remote)
    const made = {
      id,
      local,
      remote,
      messages: [],
      unread: 0,
      deleted: false,
      contact_info,
      changedAt: this.tick(),
    }
    this.data.conversations.set(id, made)
    return made
  }

  receive(local: string, remote: string, content: Content): Text {
    const conversation = this.open(local, remote)
    const text = this.#add(conversation, {
      ...content,
      uid: randomUUID(),
      inbound: true,
      from_number: remote,
      to_number: local,
    })
    conversation.unread++
    this.announce(conversation, SMSEvents.MESSAGE_RECEIVED, toMessage(text))
    return text
  }

  send({ userId }: Person, conversation: Conversation, draft: Content & { uid: string }): void {
    const { local, remote } = conversation
    const text = this.#add(conversation, { ...draft, inbound: false, sender_user_id: userId })
    const { uid: msg_uid, ...sent } = toMessage(text)
    // The client hears that the message was sent after it has its reply.
    setImmediate(() =>
      this.announce(conversation, SMSEvents.MESSAGE_SENT, {
        ...sent,
        msg_uid,
        from_number: local,
        to_number: remote,
      }),
    )
    setTimeout(() => this.#deliver(conversation, text), DELIVERY_MS).unref()
  }

  #deliver(conversation: Conversation, text: Text): void {
    const { local, remote } = conversation
    const { hasFunds } = this.settings
    const status = hasFunds ? SMSMessageStatus.DELIVERED : SMSMessageStatus.FAILED
    const error = hasFunds ? undefined : { code: SMSErrors.INSUFFICIENT_FUNDS, message: 'No funds' }
    Object.assign(text, { status, changedAt: this.tick() })
    this.announce(conversation, SMSEvents.MESSAGE_STATUS_CHANGED, { msg_uid: text.uid, status, error })
    if (!hasFunds) return
    const { message, message_type, files } = text
    if (this.#pbx.company.everybody.some((person) => this.owns(person, remote)))
      this.receive(remote, local, { message, message_type, files })
    else if (remote === ANSWERING_NUMBER)
      setTimeout(
        () => this.receive(local, remote, { message: `You wrote: ${message}`, message_type, files }),
        ANSWER_MS,
      ).unref()
  }

  #add(
    { id, messages }: Conversation,
    fields: Omit<WireMessage, 'session_id' | 'timestamp' | 'status'>,
  ): Text {
    const timestamp = this.tick()
    const text = { ...fields, session_id: id, status: SMSMessageStatus.SENT, timestamp, changedAt: timestamp }
    messages.push(text)
    return text
  }
}
