// Takes the noise out of what a microphone hears. The filter loads when it is first wanted, and runs beside the page.
import type { Sound } from '#ui/calls/engine/softphone/microphone.ts'

export interface NoiseSuppression {
  lead(captured: MediaStreamTrack): Sound
  stop(): void
}

/** What the filter was made for. */
const SAMPLE_RATE = 48_000

/** Resolves once it runs: until then a microphone stays as it is. */
export async function startNoiseSuppression(): Promise<NoiseSuppression> {
  const { createSuppressor } = await import('#ui/meetings/engine/audio/suppressor.ts')
  const context = new AudioContext({ sampleRate: SAMPLE_RATE })
  let isOver = false
  /** A lost call may go on beside the next one. */
  let ledCount = 0
  const stop = () => {
    isOver = true
    void context.close()
  }
  try {
    const suppressor = await createSuppressor(context)
    // It takes the computer's time also while nothing is led through it.
    await context.resume()
    await context.suspend()
    return {
      lead(captured) {
        // What the call had of it before may have been muted.
        captured.enabled = true
        const source = context.createMediaStreamSource(new MediaStream([captured]))
        const output = context.createMediaStreamDestination()
        source.connect(suppressor).connect(output)
        ledCount++
        const [track = captured] = output.stream.getAudioTracks()
        return {
          track,
          isReady: context.resume(),
          stop() {
            track.stop()
            source.disconnect()
            // With the filter its connections have gone.
            if (isOver) return
            suppressor.disconnect(output)
            if (--ledCount === 0) void context.suspend()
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
