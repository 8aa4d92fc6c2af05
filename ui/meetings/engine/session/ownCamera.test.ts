// @vitest-environment happy-dom
// Which pictures of the user's camera may leave the computer, and that no camera stays open unseen.
import '#ui/testing/store.ts'
import { beforeEach, expect, test, vi } from 'vitest'
import { toast } from '#ui/kit/feedback/toast.ts'
import {
  hasStandIn,
  setCameraEnabled,
  setSelectedVideoInputDevice,
  setVideoBackgroundEffect,
} from '#ui/meetings/engine/session/ownCamera.ts'
import { useOwnSideStore } from '#ui/meetings/engine/session/ownSideStore.ts'
import { startBackground, type Background } from '#ui/meetings/engine/video/background/index.ts'

vi.mock('#ui/meetings/engine/video/background/index.ts', () => ({ startBackground: vi.fn() }))

class Camera extends EventTarget {
  readyState = 'live'
  readonly deviceId: unknown
  constructor(deviceId: unknown) {
    super()
    this.deviceId = deviceId
  }
  getTracks = () => [this]
  stop = () => (this.readyState = 'ended')
}
const opened: Camera[] = []
const getUserMedia = vi.fn(({ video }: { video: { deviceId?: { exact: string } } }) => {
  const camera = new Camera(video.deviceId?.exact)
  opened.push(camera)
  return Promise.resolve(camera)
})
vi.stubGlobal('navigator', { mediaDevices: { getUserMedia } })

const ownSide = useOwnSideStore()
const live = () => opened.filter(({ readyState }) => readyState === 'live')

beforeEach(async () => {
  await setCameraEnabled(false)
  ownSide.$reset()
  opened.length = 0
})

test('a camera that comes after it was switched off is closed', async () => {
  const opening = setCameraEnabled(true)
  await setCameraEnabled(false)
  await opening
  expect([opened.length, live(), ownSide.ownVideo, ownSide.cameraEnabled]).toEqual([1, [], null, false])
})

test('the last of several wishes counts, also while the camera is still being opened', async () => {
  const opening = Promise.withResolvers<undefined>()
  const late = getUserMedia.getMockImplementation()!
  getUserMedia.mockImplementation((wanted) => opening.promise.then(() => late(wanted)))
  const wishes = [true, false, true].map(setCameraEnabled)
  expect(ownSide.cameraEnabled).toBe(true)
  wishes.push(setSelectedVideoInputDevice('desk'))
  opening.resolve(undefined)
  await Promise.all(wishes)
  getUserMedia.mockImplementation(late)
  expect(live().map(({ deviceId }) => deviceId)).toEqual(['desk'])
  expect(ownSide.ownVideo).toBe(live()[0])
})

test('a camera goes off at once also while its background still loads', async () => {
  const loading = Promise.withResolvers<Background>()
  vi.mocked(startBackground).mockReturnValueOnce(loading.promise)
  await setVideoBackgroundEffect('blur')
  const opening = setCameraEnabled(true)
  await vi.waitFor(() => expect(startBackground).toHaveBeenCalled())
  await setCameraEnabled(false)
  expect([opened.length, live()]).toEqual([1, []])

  const background = { stream: new Camera('dressed') as unknown as MediaStream, stop: vi.fn() }
  loading.resolve(background)
  await opening
  expect([background.stop.mock.calls.length, ownSide.ownVideo]).toEqual([1, null])
})

test('another camera takes over at once, also from one that was unplugged', async () => {
  await setCameraEnabled(true)
  await setSelectedVideoInputDevice('desk')
  expect(live().map(({ deviceId }) => deviceId)).toEqual(['desk'])
  const gone = new DOMException('', 'OverconstrainedError')
  getUserMedia.mockRejectedValueOnce(gone)
  live()[0]!.stop()
  opened.at(-1)!.dispatchEvent(new Event('ended'))
  await vi.waitFor(() => expect(live().map(({ deviceId }) => deviceId)).toEqual([undefined]))
  expect([ownSide.cameraEnabled, ownSide.videoPermission, hasStandIn()]).toEqual([true, 'accepted', true])
  await setCameraEnabled(true)
  expect([live().map(({ deviceId }) => deviceId), hasStandIn()]).toEqual([['desk'], false])
})

test('whoever loses the only camera is told, until they switch it on again', async () => {
  const told = vi.spyOn(toast, 'warning')
  const closed = vi.spyOn(toast, 'dismiss')
  await setCameraEnabled(true)
  getUserMedia.mockRejectedValueOnce(new DOMException('', 'NotReadableError'))
  live()[0]!.stop()
  opened[0]!.dispatchEvent(new Event('ended'))
  await vi.waitFor(() =>
    expect(told.mock.calls).toEqual([[expect.stringContaining('off'), expect.anything()]]),
  )
  expect([ownSide.cameraEnabled, closed.mock.calls.length]).toEqual([false, 0])
  await setCameraEnabled(true)
  expect([ownSide.cameraEnabled, closed.mock.calls.length]).toEqual([true, 1])
})

test('nobody sees the room while a background loads; another background waits behind the last one', async () => {
  const dressed = new Camera('dressed') as unknown as MediaStream
  const loading = Promise.withResolvers<Background>()
  vi.mocked(startBackground)
    .mockReturnValueOnce(loading.promise)
    .mockReturnValueOnce(new Promise(() => {}))
  await setCameraEnabled(true)
  const [plain] = live()
  const choosing = setVideoBackgroundEffect('blur')
  expect([ownSide.ownVideo, plain!.readyState, ownSide.cameraEnabled]).toEqual([null, 'ended', true])
  loading.resolve({ stream: dressed, stop: vi.fn() })
  await choosing
  void setVideoBackgroundEffect('beach')
  expect(ownSide.ownVideo).toBe(dressed)
})

test('with a background the plain picture never shows, also when the background fails, which is told', async () => {
  const told = vi.spyOn(toast, 'error')
  const shown = vi.fn<(stream: MediaStream | null) => void>()
  const stop = ownSide.$subscribe(() => shown(ownSide.ownVideo), { flush: 'sync' })
  const dressed: unknown = new Camera('dressed')
  const background = { stream: dressed as MediaStream, stop: vi.fn() }
  vi.mocked(startBackground).mockResolvedValueOnce(background)
  await setVideoBackgroundEffect('blur')
  await setCameraEnabled(true)
  expect(ownSide.ownVideo).toBe(dressed)

  vi.mocked(startBackground).mockRejectedValueOnce(new Error('No model'))
  await setVideoBackgroundEffect('custom')
  stop()
  expect([ownSide.cameraEnabled, ownSide.videoBackgroundEffect, live()]).toEqual([false, 'custom', []])
  expect([background.stop.mock.calls.length, told.mock.calls.length]).toEqual([1, 1])
  expect(shown.mock.calls.flat().filter((stream) => stream !== null && stream !== dressed)).toEqual([])
})
