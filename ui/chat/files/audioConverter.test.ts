import '#ui/testing/page.ts'
import { expect, test, vi } from 'vitest'
import { AudioConverter, type ConversionRequest } from '#ui/chat/files/audioConverter.ts'

const requests: { worker: EventTarget; id: string }[] = []
class FakeWorker extends EventTarget {
  terminate = vi.fn()
  postMessage = ({ id }: ConversionRequest) => requests.push({ worker: this, id })
}
vi.stubGlobal('Worker', FakeWorker)

const convert = (type: string) => AudioConverter.getInstance().convert(new Blob(['in'], { type }))

test.each(['audio/ogg', 'audio/mpeg', ''])('%j is sent as it is', async (type) => {
  expect((await convert(type)).blob.type).toBe(type)
  expect(requests).toEqual([])
})

test('each request takes its own answer, and a worker that breaks fails those that wait', async () => {
  const results = Promise.allSettled(['audio/webm;codecs=opus', 'audio/mp4', 'audio/webm'].map(convert))
  await vi.waitFor(() => expect(requests).toHaveLength(3))
  const [first, second, third] = requests
  const outputFile = { data: new Uint8Array(7), type: 'audio/ogg' }
  second?.worker.dispatchEvent(
    new MessageEvent('message', { data: { id: second.id, success: true, outputFile } }),
  )
  first?.worker.dispatchEvent(new MessageEvent('message', { data: { id: first.id, success: false } }))
  third?.worker.dispatchEvent(Object.assign(new Event('error'), { message: 'gone' }))
  expect(await results).toMatchObject([
    { reason: { message: 'Unknown worker error' } },
    { value: { blob: { size: 7, type: 'audio/ogg' } } },
    { reason: { message: 'Worker error: gone' } },
  ])
})
