// What WebRTC needs of this machine, for calls as for meetings.
import { networkInterfaces } from 'node:os'

export type Werift = typeof import('werift')

/** Takes a third of a second, which a run without a call doesn't have to spend. */
export const loadWebRtc = (): Promise<Werift> => import('werift')

/** Browsers send from the address of a network card, and Firefox reaches no loopback address from there. */
export function ownAddress(): string {
  const cards = Object.values(networkInterfaces()).flat()
  return cards.find((card) => card?.family === 'IPv4' && !card.internal)?.address ?? '127.0.0.1'
}
