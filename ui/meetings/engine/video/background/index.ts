// Gives the user's picture another background in place of the room.
import type {
  BackgroundAnswer,
  BackgroundStart,
} from '#ui/meetings/engine/video/background/backgroundWorker.ts'
import { addressOfPicture } from '#ui/meetings/engine/video/background/pictures.ts'
import { MeetingVirtualBackground } from '#ui/meetings/engine/session/ownSideStore.ts'

export interface Background {
  /** The user's picture with its background. */
  readonly stream: MediaStream
  /** Frees what the background uses. The camera is closed by whoever has opened it. */
  stop(): void
}

/** How long to wait for the camera's first picture, which with some cameras takes seconds. */
const CAMERA_PATIENCE_MS = 10_000

async function loadPicture(address: string): Promise<ImageBitmap> {
  const image = new Image()
  image.src = address
  await image.decode()
  return createImageBitmap(image)
}

/**
 * Resolves with the first finished picture, so that no plain one ever leaves. Rejects when there can be none.
 * @param effect a `MeetingVirtualBackground` or the name of one of the program's pictures
 * @param options.onFailure is called for a background that fails after it has begun
 * @param options.signal ends a background that hasn't begun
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
  /** Made with the first finished picture: before that, the canvas would send itself, which is black. */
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
    // Firefox doesn't count a camera's pictures, so there their time tells whether there is a new one.
    const next = video.getVideoPlaybackQuality().totalVideoFrames || video.currentTime
    if (next === taken) return
    isBusy = true
    taken = next
    const frame = await createImageBitmap(video)
    worker.postMessage(frame, [frame])
  }
  function show(finished: ImageBitmap): void {
    const { width, height } = finished
    // Setting width or height empties the canvas.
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
  // This matters only before the first finished picture. Later another camera takes over.
  const noteEnd = () => !stream && fail(new Error('The camera has ended'))
  for (const track of camera.getTracks()) track.addEventListener('ended', noteEnd)
  // Tracks that are stopped by the program send no `ended` event.
  signal.addEventListener('abort', noteEnd)
  video.addEventListener('loadeddata', () => clearTimeout(unseen))
  video.muted = true
  video.srcObject = camera
  video.play().catch(fail)
  return first.promise
}
