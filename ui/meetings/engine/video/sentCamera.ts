// Sends the room the picture in `ownVideo`, and nothing while there is none.
import { watch } from 'vue'
import { logger } from '#ui/foundation/logger.ts'
import type { MediaRoom } from '#ui/meetings/engine/room/mediaRoom.ts'
import type { Sent } from '#ui/meetings/engine/room/visit.ts'
import { dropPicture } from '#ui/meetings/engine/session/ownCamera.ts'
import { useOwnSideStore } from '#ui/meetings/engine/session/ownSideStore.ts'
import { pinia } from '#ui/state/pinia.ts'

const ownSide = useOwnSideStore(pinia)

/** Runs for one visit to the room; the returned function ends it. */
export function sendCamera(room: MediaRoom): () => void {
  let sent: { stream: MediaStream; way: Sent } | undefined
  let isBusy = false
  let isOver = false

  async function change(stream: MediaStream | null): Promise<void> {
    const [track] = stream?.getVideoTracks() ?? []
    if (!stream || !track) {
      sent?.way.close()
      sent = undefined
    } else if (sent) {
      await sent.way.replaceTrack(track)
      sent.stream = stream
    } else sent = { stream, way: await room.send(track, { hasLayers: true }) }
  }

  async function send(stream: MediaStream | null): Promise<void> {
    try {
      await change(stream)
    } catch (error) {
      if (isOver || !stream) return
      logger.media.error('The camera could not be sent', { error: String(error) })
      // The user isn't to think that the others see them.
      dropPicture(stream)
    }
  }

  /** Sends one picture after the other, since the user may want another one while the last is being sent. */
  async function follow(): Promise<void> {
    if (isBusy) return
    isBusy = true
    while (!isOver && (sent?.stream ?? null) !== ownSide.ownVideo) await send(ownSide.ownVideo)
    isBusy = false
  }

  const stop = watch(() => ownSide.ownVideo, follow, { immediate: true, flush: 'sync' })
  return () => {
    isOver = true
    stop()
  }
}
