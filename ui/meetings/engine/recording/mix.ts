// The sound of a recording: the meeting, and the user while unmuted. It also times the recording's pictures.
import { watch } from 'vue'
import { meetingTracks } from '#ui/meetings/engine/audio/tracks.ts'

const SAMPLE_RATE = 48_000

export interface Mix {
  readonly stream: MediaStream
  /** Ends the voices in the recording. Its pictures go on. */
  hush(): void
  stop(): void
}

/** @param beat is called every so many milliseconds, also in a page that nobody sees, whose timers stall */
export function startMix(beat: () => void, beatMs: number): Mix {
  const context = new AudioContext({ sampleRate: SAMPLE_RATE })
  const output = context.createMediaStreamDestination()
  const voices = new GainNode(context)
  voices.connect(output)
  const silence = new GainNode(context, { gain: 0 })
  silence.connect(output)
  silence.connect(context.destination)

  function follow(name: keyof typeof meetingTracks): () => void {
    let source: AudioNode | undefined
    return watch(
      () => meetingTracks[name],
      (track) => {
        source?.disconnect()
        source = track && context.createMediaStreamSource(new MediaStream([track]))
        source?.connect(voices)
      },
      { immediate: true },
    )
  }
  const stops = [follow('own'), follow('others')]

  let isStopped = false
  function wait(ms: number): void {
    const note = new ConstantSourceNode(context)
    note.connect(silence)
    note.addEventListener('ended', () => {
      note.disconnect()
      if (isStopped) return
      const begun = performance.now()
      beat()
      const took = performance.now() - begun
      // A busy computer gets fewer pictures: the user's hand comes first.
      wait(Math.max(beatMs - took, 2 * took))
    })
    note.start()
    note.stop(context.currentTime + ms / 1000)
  }
  wait(beatMs)
  void context.resume()

  return {
    stream: output.stream,
    hush: () => voices.disconnect(),
    stop() {
      isStopped = true
      for (const stop of stops) stop()
      void context.close()
    },
  }
}
