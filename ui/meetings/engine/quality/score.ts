// What listeners would think of a connection, from 1 to 4.5, by a simplified E-model.

const MAX_R_VALUE = 93.2
/** The milliseconds that coding and playing add to the delay. */
const BASE_LATENCY = 10
/** From here on people notice the delay while they talk. */
const LOW_LATENCY_THRESHOLD = 160
const R_LOST_PER_PERCENT = 2.5

/**
 * @param jitter in seconds
 * @param packetLoss as a ratio
 * @param roundTripTime in seconds
 */
export function calculateMOS(jitter: number, packetLoss: number, roundTripTime: number): number {
  const latency = (roundTripTime + 2 * jitter) * 1000 + BASE_LATENCY
  const delay = latency < LOW_LATENCY_THRESHOLD ? latency / 40 : (latency - 120) / 10
  const r = MAX_R_VALUE - delay - R_LOST_PER_PERCENT * packetLoss * 100
  return r < 0 ? 1 : 1 + 0.035 * r + 0.000007 * r * (r - 60) * (100 - r)
}
