// How tests set the SMS server up, write from outside, and see what it has.
import { SMSEvents, type SmsDid, type WireMessage } from '#ui/sms/sms.wire.ts'
import { smsLines } from '#sandbox/company/people.ts'
import type { Pbx } from '#sandbox/pbx.ts'
import { madeConversations, type SmsHistorySize } from '#sandbox/services/sms/demo.ts'
import { conversationId, noConversations, toMessage, type SmsSettings } from '#sandbox/services/sms/model.ts'
import { SmsServer } from '#sandbox/services/sms/server.ts'
import { findPerson } from './callers.ts'

/** In all functions the local number is Nora's own unless another is named. */
export class SmsControl {
  readonly #pbx: Pbx
  readonly #server: SmsServer

  constructor(pbx: Pbx) {
    this.#pbx = pbx
    this.#server = new SmsServer(pbx)
  }

  /** Before anybody signs in: no conversations, or so many of Nora's, in place of the demo's. */
  startWith(history: 'nothing' | SmsHistorySize): void {
    const data = history === 'nothing' ? noConversations() : madeConversations(history)
    Object.assign(
      this.#pbx.keep('sms', () => data),
      data,
    )
  }

  /** The permission counts from the next sign-in on, the rest at once. */
  set(change: Partial<Pick<SmsSettings, 'permission' | 'flags' | 'hasFunds' | 'isDown'>>): void {
    Object.assign(this.#server.settings, change)
    if (change.flags)
      for (const { signIn } of this.#pbx.clients) this.#server.tellConfiguration(signIn.person)
  }

  /** As `set({ isDown })`, but the clients are told. */
  setConnected(connected: boolean): void {
    this.set({ isDown: !connected })
    const event = { type: 'event', event: SMSEvents.SMS_SERVER_CONNECTION_STATE, connected } as const
    this.#pbx.clients.tell(event)
  }

  /** The administrator leaves somebody these numbers. */
  assign(email: string, smsNumbers: Required<SmsDid>[]): void {
    this.#server.tellConfiguration(Object.assign(findPerson(this.#pbx, email), { smsNumbers }))
  }

  /** A text from outside. */
  receive(remote: string, message: string, local = smsLines.direct.number): WireMessage {
    return toMessage(this.#server.receive(local, remote, { message, message_type: 'SMS' }))
  }

  idOf(remote: string, local = smsLines.direct.number): string {
    return conversationId(local, remote)
  }

  /** The messages with a number, oldest first, without the deleted ones. */
  messagesWith(remote: string, local = smsLines.direct.number): WireMessage[] {
    const messages = this.#server.data.conversations.get(conversationId(local, remote))?.messages ?? []
    return messages.filter(({ deleted }) => !deleted).map(toMessage)
  }
}
