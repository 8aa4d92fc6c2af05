// What kinds of conversations with customers there are. Two of them wait in lists, on a page of their own each.

export const TicketType = {
  MESSAGING: 'messaging',
  EMAIL: 'email',
  VOICE: 'voice',
  UNKNOWN: 'unknown',
} as const
export type TicketType = (typeof TicketType)[keyof typeof TicketType]

export type TicketKind = typeof TicketType.MESSAGING | typeof TicketType.EMAIL
