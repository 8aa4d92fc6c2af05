// How a meeting's quality figures follow from the reports of its connection.
import { expect, test } from 'vitest'
import { qualitySampler, type Statistics } from '#ui/meetings/engine/quality/monitor.ts'
import { calculateMOS } from '#ui/meetings/engine/quality/score.ts'

test.each([
  [0, 0, 0, 4.4],
  [0, 0, 0.15, 4.32],
  [0, 0, 0.3, 3.79],
  [0, 0.01, 0, 4.35],
  [0, 0.4, 0, 1],
])('jitter %d s, loss %d, round trip %d s: %d', (jitter, loss, roundTrip, expected) =>
  expect(calculateMOS(jitter, loss, roundTrip)).toBeCloseTo(expected, 2),
)

test('the loss is that of the last seconds, also when a stream comes or goes', () => {
  const sample = qualitySampler()
  const stream = (
    id: string,
    timestamp: number,
    packetsReceived: number,
    packetsLost: number,
  ): Statistics => ({
    id,
    type: 'inbound-rtp',
    timestamp,
    packetsReceived,
    packetsLost,
    jitter: 0.004,
  })
  expect(sample([stream('a', 1000, 50_000, 9000)])).toEqual({
    sent: { quality: '--', jitter: '--', latency: '--', packetLoss: '--' },
    received: { quality: '4.40', jitter: '4.00', latency: '0.00', packetLoss: '0.00' },
  })
  const lossAfter = (...report: Statistics[]) => sample(report).received.packetLoss
  expect(lossAfter(stream('a', 3000, 50_200, 9010))).toBe('5.00')
  expect(lossAfter(stream('a', 5000, 50_400, 9020), stream('b', 5000, 70_000, 0))).toBe('5.00')
  expect(lossAfter(stream('b', 7000, 70_200, 10))).toBe('5.00')
  expect(lossAfter(stream('b', 20_000, 70_400, 10))).toBe('5.00')
  expect(lossAfter(stream('b', 22_000, 70_600, 10))).toBe('0.00')
})
