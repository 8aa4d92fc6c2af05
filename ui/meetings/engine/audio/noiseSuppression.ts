// Takes the noise out of what a microphone hears. The filter loads when it is first wanted, and runs beside the page.
import type { Sound } from '#ui/calls/engine/softphone/microphone.ts'

export interface NoiseSuppression {
  lead(captured: MediaStreamTrack): Sound
  stop(): void
}

/** The sample rate for which the filter was made. */
const SAMPLE_RATE = 48_000

/** Resolves once the filter runs. Until then the microphone's sound stays as it is. */
export async function startNoiseSuppression(): Promise<NoiseSuppression> {
  const { createSuppressor } = await import('#ui/meetings/engine/audio/suppressor.ts')
  const context = new AudioContext({ sampleRate: SAMPLE_RATE })
  let isOver = false
  /** How many microphones go through the filter: a lost call may go on beside the next one. */
  let ledCount = 0
  const stop = () => {
    isOver = true
    void context.close()
  }
  try {
    const suppressor = await createSuppressor(context)
    // The filter takes the computer's time even while no sound goes through it, so it rests until it is needed.
    await context.resume()
    await context.suspend()
    return {
      lead(captured) {
        // The call may have muted this track when it sent it without the filter.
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
            // Once the filter is closed its connections are gone, too.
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
