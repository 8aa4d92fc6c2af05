// @vitest-environment happy-dom
// How long a background waits for its camera.
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { startBackground } from '#ui/meetings/engine/video/background/index.ts'

const PATIENCE_MS = 10_000

class LoadingWorker {
  postMessage = vi.fn()
  terminate = vi.fn()
}

beforeEach(() => {
  vi.useFakeTimers()
  vi.stubGlobal('Worker', LoadingWorker)
})
afterEach(() => vi.useRealTimers())

test('a background fails whose camera gives no picture, but not one that takes long to load', async () => {
  const play = vi.spyOn(HTMLMediaElement.prototype, 'play').mockResolvedValue()
  const { signal } = new AbortController()
  const failures = ['slow', 'dark'].map((name) => {
    const camera = Object.assign(new MediaStream(), { getTracks: () => [] })
    const failure = vi.fn<(error: unknown) => void>()
    startBackground(camera, 'blur', { onFailure: vi.fn(), signal }).catch(failure)
    if (name === 'slow') (play.mock.contexts[0] as HTMLVideoElement).dispatchEvent(new Event('loadeddata'))
    return failure
  })
  await vi.advanceTimersByTimeAsync(PATIENCE_MS)
  expect(failures.map(({ mock }) => mock.calls.map(String))).toEqual([
    [],
    ['Error: The camera gives no picture'],
  ])
})
