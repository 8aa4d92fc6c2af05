// The screen that the user shares: captured for as long as the room gets it, and no longer.
import { t } from '#ui/foundation/internationalisation.ts'
import { logger } from '#ui/foundation/logger.ts'
import { toast } from '#ui/kit/feedback/toast.ts'
import type { MediaRoom } from '#ui/meetings/engine/room/mediaRoom.ts'
import type { Sent } from '#ui/meetings/engine/room/visit.ts'
import { captureDisplayTrack } from '#ui/meetings/engine/screens/capture.ts'
import { useScreensStore } from '#ui/meetings/engine/session/screensStore.ts'
import { tellLoss } from '#ui/meetings/engine/session/tellLoss.ts'
import { pinia } from '#ui/state/pinia.ts'

const screens = useScreensStore(pinia)

/** Tells the user, and returns false, while somebody else presents. Whoever shares already may show something else. */
export function mayShare(): boolean {
  if (screens.isCurrentUserScreensharing || !screens.isScreenShared) return true
  toast.info(t('meeting.there-is-already-a-presenter-in-the-meeting'), { timeout: 5000 })
  return false
}

export class OwnShare {
  readonly #room: MediaRoom
  readonly #signal: AbortSignal
  #starting: AbortController | undefined
  #current: { track: MediaStreamTrack; way: Sent } | undefined

  /** @param signal ends with the user's stay in the meeting */
  constructor(room: MediaRoom, signal: AbortSignal) {
    this.#room = room
    this.#signal = signal
  }

  /** Shares what the user chooses, in place of what they share already. Returns false when nothing new is shared. */
  async start(): Promise<boolean> {
    if (this.#starting || !mayShare()) return false
    const starting = new AbortController()
    this.#starting = starting
    const signal = AbortSignal.any([this.#signal, starting.signal])
    const track = await captureDisplayTrack()
    try {
      // While the user was choosing, they may have left, or somebody else may have begun to present.
      if (!track || signal.aborted || !mayShare()) return false
      return await this.#send(track, signal)
    } catch (error) {
      logger.media.error('The screen could not be shared', { error: String(error) })
      toast.error(t('meeting.failed-to-establish-connection-with-meeting'))
      return false
    } finally {
      if (this.#starting === starting) this.#starting = undefined
      if (track !== this.#current?.track) track?.stop()
    }
  }

  /** Calls off the share that is about to begin. What the user shares already goes on. */
  callOff(): void {
    this.#starting?.abort()
    this.#starting = undefined
  }

  setPaused(isPaused: boolean): void {
    if (!this.#current) return
    this.#current.way.setPaused(isPaused)
    screens.isOwnSharePaused = isPaused
  }

  stop(): void {
    this.#current?.way.close()
    this.#current?.track.stop()
    this.#current = undefined
    screens.$patch({ ownShare: null, isOwnSharePaused: false })
  }

  /** Ends the share after the link was lost, and tells the user, who hasn't ended it themselves. */
  lose(): void {
    if (this.#current && !this.#signal.aborted) tellLoss('meeting.share-lost', this.#signal)
    this.stop()
  }

  async #send(track: MediaStreamTrack, signal: AbortSignal): Promise<boolean> {
    const before = this.#current
    if (before) await before.way.replaceTrack(track)
    const way = before?.way ?? (await this.#room.send(track, { hasLayers: false }))
    // The user may have stopped or left meanwhile.
    if (signal.aborted || this.#current !== before) {
      if (before && this.#current === before) await way.replaceTrack(before.track)
      else way.close()
      return false
    }
    this.#current = { track, way }
    screens.ownShare = new MediaStream([track])
    if (before) {
      before.track.stop()
      screens.showScreenSharingPreview = true
    }
    // The track also ends by the browser's own button, and when the shared window is closed.
    const end = () => track === this.#current?.track && this.stop()
    track.addEventListener('ended', end)
    if (track.readyState === 'ended') end()
    return screens.isCurrentUserScreensharing
  }
}
