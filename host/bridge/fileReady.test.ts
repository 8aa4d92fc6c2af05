import { beforeEach, expect, test, vi } from 'vitest'
import { FileReadyRouter } from '#host/bridge/fileReady.ts'

const payload = (localPath: string) => ({ filename: 'a.png', localPath })
let files: FileReadyRouter
let got: string[]
const listen = (id = 1) => files.on('a.png', id, ({ localPath }) => got.push(`${id}:${localPath}`))

beforeEach(() => {
  vi.useFakeTimers()
  files = new FileReadyRouter()
  got = []
})

test('a download goes to all who wait for its name, each time', () => {
  listen(1)
  listen(2)
  listen(2)
  files.receive(payload('x'))
  files.receive(payload('y'))
  expect(got).toEqual(['1:x', '2:x', '1:y', '2:y'])
})

test('the newest unclaimed download waits a minute for one listener', () => {
  files.receive(payload('old'))
  vi.advanceTimersByTime(50_000)
  files.receive(payload('new'))
  vi.advanceTimersByTime(50_000)
  listen()
  listen()
  expect(got).toEqual(['1:new'])
  files.off('a.png', 1)
  files.receive(payload('late'))
  vi.advanceTimersByTime(60_000)
  listen()
  expect(got).toEqual(['1:new'])
})

test('who stops listening takes the waiting download along', () => {
  files.receive(payload('x'))
  files.off('a.png', 7)
  listen()
  expect(got).toEqual([])
})
