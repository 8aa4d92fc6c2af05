// The user's camera, on the page before a meeting and in it. `ownVideo` is what may leave the computer: the room sends it
// for as long as it is there, and a plain picture never gets into it while a background is chosen.
import { toError } from '#ui/foundation/checks.ts'
import { t } from '#ui/foundation/internationalisation.ts'
import { logger } from '#ui/foundation/logger.ts'
import { toast } from '#ui/kit/feedback/toast.ts'
import {
  MeetingVirtualBackground,
  useOwnSideStore,
  type DevicePermission,
} from '#ui/meetings/engine/session/ownSideStore.ts'
import { tellLoss } from '#ui/meetings/engine/session/tellLoss.ts'
import { pinia } from '#ui/state/pinia.ts'

interface Picture {
  readonly stream: MediaStream
  /** Whether the picture has a background in place of the room. */
  readonly isDressed?: boolean
  readonly stop: () => void
}

const ownSide = useOwnSideStore(pinia)

let current: Picture | undefined
/**
 * Ends when the user switches the camera, or chooses another camera or background: what is still being opened then is
 * closed.
 */
let lastWish = new AbortController()
let isOpening = false
let isStandIn = false

/** Whether the chosen camera was unplugged when it was to be opened, so that another serves in its place. */
export const hasStandIn = (): boolean => isStandIn

const constraints: MediaTrackConstraints = {
  frameRate: { ideal: 10, max: 30 },
  width: { min: 320, ideal: 1280, max: 1280 },
  height: { min: 180, ideal: 720, max: 720 },
}

export function permissionAfter({ name, message }: Error): DevicePermission {
  if (name === 'AbortError' || name === 'NotReadableError') return 'in use'
  if (name !== 'NotAllowedError') return 'not found'
  return message === 'Permission dismissed' ? 'dismissed' : 'blocked'
}

async function capture(deviceId: string): Promise<MediaStream> {
  try {
    const device = deviceId && { deviceId: { exact: deviceId } }
    return await navigator.mediaDevices.getUserMedia({ video: { ...constraints, ...device } })
  } catch (error) {
    if (!deviceId || toError(error).name !== 'OverconstrainedError') throw error
    isStandIn = true
    return capture('')
  }
}

async function openCamera(): Promise<Picture> {
  try {
    isStandIn = false
    const stream = await capture(ownSide.selectedVideoInputDevice)
    ownSide.videoPermission = 'accepted'
    return { stream, stop: () => stream.getTracks().forEach((track) => track.stop()) }
  } catch (error) {
    ownSide.videoPermission = permissionAfter(toError(error))
    throw error
  }
}

async function takePicture(signal: AbortSignal): Promise<Picture> {
  const camera = await openCamera()
  const { videoBackgroundEffect: effect } = ownSide
  // A background can take long to load. If the user switches the camera off meanwhile, it goes off at once.
  signal.addEventListener('abort', camera.stop)
  try {
    signal.throwIfAborted()
    const picture = effect === MeetingVirtualBackground.NONE ? camera : await dress(camera, effect, signal)
    const replace = () => current === picture && void replaceLost()
    for (const track of camera.stream.getTracks()) track.addEventListener('ended', replace)
    return picture
  } catch (error) {
    camera.stop()
    throw error
  } finally {
    // From here on the camera is closed with its picture.
    signal.removeEventListener('abort', camera.stop)
  }
}

async function dress(camera: Picture, effect: string, signal: AbortSignal): Promise<Picture> {
  const tell = (error: unknown) => {
    logger.media.error('The background has failed', { error: String(error) })
    toast.error(t('meeting.background-failed'))
  }
  try {
    const { startBackground } = await import('#ui/meetings/engine/video/background/index.ts')
    const onFailure = (error: unknown) => {
      if (current?.stream !== background.stream) return
      tell(error)
      dropPicture(background.stream)
    }
    const background = await startBackground(camera.stream, effect, { onFailure, signal })
    return {
      stream: background.stream,
      isDressed: true,
      stop() {
        background.stop()
        camera.stop()
      },
    }
  } catch (error) {
    if (!signal.aborted) tell(error)
    throw error
  }
}

/** Opens the camera again after it was unplugged, or another program has taken it. */
async function replaceLost(): Promise<void> {
  const opening = setCameraEnabled(true)
  const { signal } = lastWish
  await opening
  if (!signal.aborted && ownSide.videoPermission !== 'accepted') tellLoss('meeting.camera-gone', signal)
}

function show(picture: Picture | undefined): void {
  const before = current
  current = picture
  ownSide.ownVideo = picture?.stream ?? null
  before?.stop()
}

/**
 * Switches the camera. When it is on already, this takes up another device or background. Until then the last picture goes
 * on, unless it shows the room and a background was chosen.
 */
export async function setCameraEnabled(isWanted: boolean): Promise<void> {
  lastWish.abort()
  lastWish = new AbortController()
  const { signal } = lastWish
  ownSide.cameraEnabled = isOpening = isWanted
  const isRoomHidden = ownSide.videoBackgroundEffect !== MeetingVirtualBackground.NONE
  if (!isWanted || (isRoomHidden && !current?.isDressed)) show(undefined)
  if (!isWanted) return
  const picture = await takePicture(signal).catch((error: unknown) => {
    if (!signal.aborted) logger.media.info('Camera cannot be accessed', { error: String(error) })
  })
  if (signal.aborted) {
    picture?.stop()
    return
  }
  isOpening = false
  show(picture ?? undefined)
  ownSide.cameraEnabled = picture !== undefined
}

/** Ends a picture that can't be shown any more. If another one is being opened, that is still wanted. */
export function dropPicture(stream: MediaStream): void {
  if (current?.stream !== stream) return
  if (isOpening) show(undefined)
  else void setCameraEnabled(false)
}

export async function setSelectedVideoInputDevice(deviceId: string): Promise<void> {
  if (deviceId === ownSide.selectedVideoInputDevice) return
  ownSide.selectedVideoInputDevice = deviceId
  if (ownSide.cameraEnabled) await setCameraEnabled(true)
}

export async function setVideoBackgroundEffect(effect: string): Promise<void> {
  ownSide.videoBackgroundEffect = effect
  if (ownSide.cameraEnabled) await setCameraEnabled(true)
}

/** Opens the camera for a moment, since only a page that may use cameras learns their names. */
export async function getVideoDevicesPermissions(): Promise<void> {
  const camera = await openCamera().catch(() => undefined)
  camera?.stop()
}
