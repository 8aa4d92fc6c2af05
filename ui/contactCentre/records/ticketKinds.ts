// What kinds of conversations with customers there are. Two of them wait in lists, on a page of their own each.
import { OmniChannel } from '#ui/session/omniChannel.wire.ts'

export const TicketType = {
  MESSAGING: 'messaging',
  EMAIL: 'email',
  VOICE: 'voice',
  UNKNOWN: 'unknown',
} as const
export type TicketType = (typeof TicketType)[keyof typeof TicketType]

export type TicketKind = typeof TicketType.MESSAGING | typeof TicketType.EMAIL

const types: Readonly<Partial<Record<OmniChannel, TicketType>>> = {
  [OmniChannel.VOICE]: TicketType.VOICE,
  [OmniChannel.LIVECHAT]: TicketType.MESSAGING,
  [OmniChannel.SMS]: TicketType.MESSAGING,
  [OmniChannel.EMAIL]: TicketType.EMAIL,
  [OmniChannel.WHATSAPP]: TicketType.MESSAGING,
  [OmniChannel.FACEBOOK]: TicketType.MESSAGING,
}

/** A server may know channels that we don't. */
export const ticketTypeOf = (channel: OmniChannel): TicketType => types[channel] ?? TicketType.UNKNOWN
