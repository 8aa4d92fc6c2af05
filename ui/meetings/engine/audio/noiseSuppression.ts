// Takes the noise out of what a microphone hears. The filter loads when it is first wanted, and runs beside the page.
import { watch } from 'vue'
import type { Sound } from '#ui/calls/engine/softphone/microphone.ts'
import { useOwnSideStore } from '#ui/meetings/engine/session/ownSideStore.ts'
import { pinia } from '#ui/state/pinia.ts'

export interface NoiseSuppression {
  lead(captured: MediaStreamTrack): Sound
  stop(): void
}

/** What the filter was made for. */
const SAMPLE_RATE = 48_000

/** Resolves once it runs: until then a microphone stays as it is. */
export async function startNoiseSuppression(): Promise<NoiseSuppression> {
  const { createSuppressor } = await import('#ui/meetings/engine/audio/suppressor.ts')
  const ownSide = useOwnSideStore(pinia)
  const context = new AudioContext({ sampleRate: SAMPLE_RATE })
  let isOver = false
  const stop = () => {
    isOver = true
    void context.close()
  }
  try {
    const suppressor = await createSuppressor(context)
    await context.resume()
    return {
      lead(captured) {
        const source = context.createMediaStreamSource(new MediaStream([captured]))
        const output = context.createMediaStreamDestination()
        suppressor.connect(output)
        // Nobody hears a muted one, and the filter works hard for silence, too.
        const stopFollowing = watch(
          () => ownSide.microphoneEnabled,
          (isOpen) => (isOpen ? source.connect(suppressor) : source.disconnect()),
          { immediate: true, flush: 'sync' },
        )
        const [track = captured] = output.stream.getAudioTracks()
        return {
          track,
          stop() {
            stopFollowing()
            source.disconnect()
            // With the filter its connections have gone.
            if (!isOver) suppressor.disconnect(output)
            track.stop()
          },
        }
      },
      stop() {
        suppressor.destroy()
        stop()
      },
    }
  } catch (error) {
    stop()
    throw error
  }
}
