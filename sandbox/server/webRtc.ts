// What WebRTC needs of this machine, for calls as for meetings.
import { networkInterfaces } from 'node:os'

export type Werift = typeof import('werift')

/** Loads the WebRTC library. That takes a third of a second, which a run without a call doesn't have to spend. */
export const loadWebRtc = (): Promise<Werift> => import('werift')

/** The address of a network card: browsers send from there, and Firefox reaches no loopback address from it. */
export function ownAddress(): string {
  const cards = Object.values(networkInterfaces()).flat()
  return cards.find((card) => card?.family === 'IPv4' && !card.internal)?.address ?? '127.0.0.1'
}
