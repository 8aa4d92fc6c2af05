// What a receiver of pictures gets where some of them are lost on the way.
import { expect, test, vi } from 'vitest'
import { Consumer } from './consumer.ts'
import { Producer } from './producer.ts'
import type { RoomPeer } from './room.ts'
import type { MediaTransport } from './transport.ts'

test('a whole picture is asked for until one has come', () => {
  const peer: RoomPeer = { name: '', describe: vi.fn(), producers: new Map(), consumers: new Map() }
  const askKeyFrame = vi.fn()
  const sendVideo = vi.fn()
  const source = { layerFor: () => 'default' as const, askKeyFrame }
  const producer = new Producer(peer, source, { id: 1, appData: { source: 'webcam' } })
  const consumer = new Consumer(producer, peer)
  const show = (payload: number[]) =>
    producer.send({ ssrc: 1, sequenceNumber: 1, timestamp: 1, marker: true }, Buffer.from(payload), 'default')

  consumer.enable({ isOpen: true, sendVideo } as unknown as MediaTransport, false, 'default')
  show([0x10, 1])
  consumer.choose()
  expect([askKeyFrame.mock.calls.length, sendVideo.mock.calls.length]).toEqual([2, 0])
  show([0x10, 0])
  consumer.choose()
  expect([askKeyFrame.mock.calls.length, sendVideo.mock.calls.length]).toEqual([2, 1])
})
