// Samples a meeting's connections, and tells the store how well they carry.
import { calculateMOS } from '#ui/meetings/engine/quality/score.ts'
import {
  emptyPacket,
  useNetworkStatsStore,
  type QualityFigures,
} from '#ui/meetings/engine/quality/networkStatsStore.ts'
import { pinia } from '#ui/state/pinia.ts'

type Direction = 'sent' | 'received'

const INTERVAL_MS = 2000
/** The time over which the loss is measured. */
const KEPT_MS = 10_000

/** What is read of the entries of a connection's report. */
export interface Statistics {
  id: string
  type: string
  timestamp: number
  packetsSent?: number
  packetsReceived?: number
  packetsLost?: number
  /** In seconds, as is `roundTripTime`. */
  jitter?: number
  roundTripTime?: number
}

/**
 * Returns a function that reads one report after the other, and gives the packets per second over the last ten seconds, of
 * all streams together. With a single report it gives nothing.
 */
function rateOf(counter: 'packetsSent' | 'packetsReceived' | 'packetsLost') {
  const before = new Map<string, number>()
  let total = 0
  let points: { timestamp: number; total: number }[] = []
  return (entries: readonly Statistics[]): number | undefined => {
    const [newest] = entries
    // The other side reports when it likes, so a report may be read twice.
    if (newest && newest.timestamp !== points.at(-1)?.timestamp) {
      for (const entry of entries) {
        const value = entry[counter] ?? 0
        // A new stream brings the count of all that it ever carried, which isn't counted as new.
        total += Math.max(0, value - (before.get(entry.id) ?? value))
        before.set(entry.id, value)
      }
      const { timestamp } = newest
      points = [...points.filter((point) => timestamp - point.timestamp <= KEPT_MS), { timestamp, total }]
    }
    const [first, last] = [points[0], points.at(-1)]
    if (!first || !last || first === last) return undefined
    return ((last.total - first.total) / (last.timestamp - first.timestamp)) * 1000
  }
}

/** Returns a function that gives the share of lost packets. While nothing is carried, the last known share stays. */
function lossRatio(carried: 'packetsSent' | 'packetsReceived') {
  const rateCarried = rateOf(carried)
  const rateLost = rateOf('packetsLost')
  let ratio = 0
  return (entries: readonly Statistics[], reports: readonly Statistics[]): number => {
    const all = rateCarried(entries)
    const lost = rateLost(reports)
    if (all && lost !== undefined) ratio = lost / all
    return ratio
  }
}

const largest = (entries: readonly Statistics[], field: 'jitter' | 'roundTripTime') =>
  Math.max(0, ...entries.map((entry) => entry[field] ?? 0))

function figures(jitter: number, loss: number, roundTripTime: number): QualityFigures {
  return {
    quality: calculateMOS(jitter, loss, roundTripTime).toFixed(2),
    jitter: (jitter * 1000).toFixed(2),
    latency: (roundTripTime * 1000).toFixed(2),
    packetLoss: (loss * 100).toFixed(2),
  }
}

/** Returns a function that makes the figures of a report. They depend on the reports before it, too. */
export function qualitySampler(): (report: readonly Statistics[]) => Record<Direction, QualityFigures> {
  const sentLoss = lossRatio('packetsSent')
  const receivedLoss = lossRatio('packetsReceived')
  return (report) => {
    const of = (type: string) => report.filter((entry) => entry.type === type)
    const sent = of('outbound-rtp')
    // These are the other side's reports on what it has received.
    const arrived = of('remote-inbound-rtp')
    const received = of('inbound-rtp')
    const losses = [sentLoss(sent, arrived), receivedLoss(received, received)] as const
    return {
      sent: sent.length
        ? figures(largest(arrived, 'jitter'), losses[0], largest(arrived, 'roundTripTime'))
        : emptyPacket,
      received: received.length ? figures(largest(received, 'jitter'), losses[1], 0) : emptyPacket,
    }
  }
}

/**
 * Keeps the figures of one medium current until the returned function is called, which empties them.
 * @param getStatistics of the medium's connections as they are now; nothing while there is none
 * @param isSending otherwise there is nothing to say about what is sent
 */
export function startMonitoringStats(
  medium: 'audio' | 'video' | 'screen',
  getStatistics: () => Promise<readonly Statistics[] | undefined>,
  isSending: () => boolean = () => true,
): () => void {
  const store = useNetworkStatsStore(pinia)
  const sample = qualitySampler()
  let isStopped = false
  const tick = async () => {
    // A lost connection has no report, and so no figures.
    const report = await getStatistics().catch(() => undefined)
    if (isStopped) return
    const { sent, received } = sample(report ?? [])
    store.update(medium, 'sent', isSending() ? sent : emptyPacket)
    store.update(medium, 'received', received)
  }
  const timer = setInterval(() => void tick(), INTERVAL_MS)
  return () => {
    isStopped = true
    clearInterval(timer)
    for (const direction of ['sent', 'received'] as const) store.update(medium, direction, emptyPacket)
  }
}
