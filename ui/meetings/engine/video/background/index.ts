// What the others see behind the user in place of the room.
import type {
  BackgroundAnswer,
  BackgroundStart,
} from '#ui/meetings/engine/video/background/backgroundWorker.ts'
import { addressOfPicture } from '#ui/meetings/engine/video/background/pictures.ts'
import { MeetingVirtualBackground } from '#ui/meetings/engine/session/ownSideStore.ts'

export interface Background {
  /** The user before it. */
  readonly stream: MediaStream
  /** Frees what it has taken; the camera is closed by whoever has opened it. */
  stop(): void
}

/** Some cameras take seconds to begin. */
const CAMERA_PATIENCE_MS = 10_000

async function loadPicture(address: string): Promise<ImageBitmap> {
  const image = new Image()
  image.src = address
  await image.decode()
  return createImageBitmap(image)
}

/**
 * Resolves with the first finished picture, so that no plain one ever leaves; rejects when there can be none.
 * @param effect a `MeetingVirtualBackground` or the name of one of our pictures
 * @param options.onFailure for one that ends later
 * @param options.signal ends one that hasn't begun
 */
export async function startBackground(
  camera: MediaStream,
  effect: string,
  { onFailure, signal }: { onFailure: (error: unknown) => void; signal: AbortSignal },
): Promise<Background> {
  const isBlur = effect === MeetingVirtualBackground.BLUR
  const picture = isBlur ? null : await loadPicture(addressOfPicture(effect))
  signal.throwIfAborted()
  const canvas = document.createElement('canvas')
  const context = canvas.getContext('2d', { alpha: false })
  /** From the first finished picture on: before it, the canvas would send itself, which is black. */
  let stream: MediaStream | undefined
  const video = document.createElement('video')
  const worker = new Worker(new URL('./backgroundWorker.ts', import.meta.url), { type: 'module' })
  const first = Promise.withResolvers<Background>()
  let isBusy = false
  let taken = -1
  const unseen = setTimeout(() => fail(new Error('The camera gives no picture')), CAMERA_PATIENCE_MS)

  function stop(): void {
    clearTimeout(unseen)
    worker.terminate()
    video.srcObject = null
    for (const track of stream?.getTracks() ?? []) track.stop()
  }
  function fail(error: unknown): void {
    stop()
    if (stream) onFailure(error)
    else first.reject(error)
  }
  async function sendNext(): Promise<void> {
    if (isBusy || video.readyState < video.HAVE_CURRENT_DATA) return
    // Firefox counts no pictures of a camera.
    const next = video.getVideoPlaybackQuality().totalVideoFrames || video.currentTime
    if (next === taken) return
    isBusy = true
    taken = next
    const frame = await createImageBitmap(video)
    worker.postMessage(frame, [frame])
  }
  function show(finished: ImageBitmap): void {
    const { width, height } = finished
    // Setting either empties it.
    if (canvas.width !== width || canvas.height !== height) Object.assign(canvas, { width, height })
    context?.drawImage(finished, 0, 0)
    finished.close()
    isBusy = false
    stream ??= canvas.captureStream()
    first.resolve({ stream, stop })
  }

  worker.onerror = ({ message }) => fail(new Error(message))
  worker.onmessage = ({ data }: MessageEvent<BackgroundAnswer>) => {
    if (data) show(data)
    else sendNext().catch(fail)
  }
  worker.postMessage({ picture } satisfies BackgroundStart)
  // Later on another camera takes over.
  const noteEnd = () => !stream && fail(new Error('The camera has ended'))
  for (const track of camera.getTracks()) track.addEventListener('ended', noteEnd)
  // Tracks that are stopped on purpose don't say so.
  signal.addEventListener('abort', noteEnd)
  video.addEventListener('loadeddata', () => clearTimeout(unseen))
  video.muted = true
  video.srcObject = camera
  video.play().catch(fail)
  return first.promise
}
