// In the desktop program there is no picker of the browser's own: the page captures what the user chose in ours.
import { desktopAPI } from '#ui/foundation/desktop.ts'
import { logger } from '#ui/foundation/logger.ts'
import { engine } from '#ui/state/engines/engines.ts'

/** Chromium's own way to name a screen or window; the standard has none. */
interface DesktopConstraints {
  mandatory: { chromeMediaSource: 'desktop'; chromeMediaSourceId: string } & Record<`m${string}`, unknown>
}

function videoOf(sourceId: string): DesktopConstraints {
  const most = { maxWidth: 1920, maxHeight: 1080 }
  // On Linux a smaller source can't be captured larger than it is.
  const size = desktopAPI?.platform === 'linux' ? most : { ...most, minWidth: 1920, minHeight: 1080 }
  return { mandatory: { chromeMediaSource: 'desktop', chromeMediaSourceId: sourceId, ...size } }
}

/** From now on the page's call for a screen capture takes no arguments and gives the chosen source. */
export function getDisplayMediaDesktop(): void {
  const devices = navigator.mediaDevices as Partial<MediaDevices> | undefined
  if (!devices?.getUserMedia) {
    logger.media.warn('Screen sharing is disabled: this page cannot capture media')
    return
  }
  devices.getDisplayMedia = async () => {
    const sourceId = engine('meetingSession').selectedSource?.id
    if (!sourceId) throw new Error('No source ID provided')
    const video = videoOf(sourceId) as MediaTrackConstraints
    return navigator.mediaDevices.getUserMedia({ audio: false, video })
  }
}
