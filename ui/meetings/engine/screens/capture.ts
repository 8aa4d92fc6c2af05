// Captures the screen or window that the user shares. A browser asks which one while it captures; in the desktop program
// the user has chosen it before.
import { toError } from '#ui/foundation/checks.ts'
import { desktopAPI, isDesktop } from '#ui/foundation/desktop.ts'
import { t } from '#ui/foundation/internationalisation.ts'
import { logger } from '#ui/foundation/logger.ts'
import { toast } from '#ui/kit/feedback/toast.ts'
import { useScreensStore } from '#ui/meetings/engine/session/screensStore.ts'
import { pinia } from '#ui/state/pinia.ts'
import { commit } from '#ui/state/store.ts'

const screens = useScreensStore(pinia)

/** Browsers tell only in the error's message whether the system or the user has refused. */
const isRefusedBySystem = ({ name, message }: Error) =>
  name === 'NotAllowedError' && message.includes('by system')

/** Returns nothing when the user has changed their mind. If something else prevents it, they are told here. */
export async function captureDisplayTrack(): Promise<MediaStreamTrack | undefined> {
  const { mediaDevices } = navigator as Partial<Navigator>
  if (!mediaDevices || !('getDisplayMedia' in mediaDevices)) {
    logger.media.error('Screen sharing is unavailable in this context')
    toast.error(t('meeting.screen-sharing-unavailable-info'), { timeout: Infinity })
    return undefined
  }
  try {
    const stream = await mediaDevices.getDisplayMedia()
    screens.screenSharingPermission = 'accepted'
    const [track] = stream.getVideoTracks()
    if (track && isDesktop) await keepProportions(track)
    return track
  } catch (thrown) {
    const error = toError(thrown)
    if (isRefusedBySystem(error)) {
      screens.screenSharingPermission = 'blocked'
      tellOfRefusal()
    }
    logger.media.info('The screen was not captured', { error: String(error) })
    return undefined
  }
}

const tellOfRefusal = () =>
  toast.error(t('meeting.screen-recording-permission-required-info'), { timeout: Infinity })

/** Lists the windows and screens for the dialog in which the user chooses one; only the desktop program has them. */
export async function startCapture(): Promise<void> {
  try {
    screens.sources = (await desktopAPI?.getScreenSources()) ?? []
    // The source that was chosen before may have been closed meanwhile.
    screens.selectedSource = screens.sources.find(({ id }) => id === screens.selectedSource?.id) ?? null
  } catch (error) {
    logger.media.error('The screens could not be listed', { error: String(error) })
    commit('meeting/SET_FIELDS', { screenShareModalActive: false })
    tellOfRefusal()
  }
}

/** Keeps the size and proportions of the chosen source. */
async function keepProportions(track: MediaStreamTrack): Promise<void> {
  const { width, height } = screens.selectedSource ?? {}
  if (!width || !height) return
  try {
    const wanted = { frameRate: 60, resizeMode: 'none', aspectRatio: width / height }
    await track.applyConstraints(wanted)
  } catch (error) {
    logger.media.info('Error applying video constraints', { error: String(error) })
  }
}
