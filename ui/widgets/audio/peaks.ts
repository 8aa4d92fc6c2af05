// The outline of a recording, for drawing it.

/**
 * The rate at which a recording is decoded. It is enough for speech; at the speaker's rate decoding would take several
 * times as long.
 */
const SAMPLE_RATE = 8000
/** The most peaks of a recording. The widest window has fewer bars. */
const MOST_PEAKS = 2000

/** Gives the loudest sample of each stretch. Rejects for what is no audio. */
export async function peaksOf(recording: Blob): Promise<Float32Array> {
  const decoder = new OfflineAudioContext({ length: 1, sampleRate: SAMPLE_RATE })
  const samples = (await decoder.decodeAudioData(await recording.arrayBuffer())).getChannelData(0)
  const stretch = Math.ceil(samples.length / MOST_PEAKS)
  return new Float32Array(Math.ceil(samples.length / stretch)).map((_, index) => {
    const end = Math.min((index + 1) * stretch, samples.length)
    let peak = 0
    for (let at = index * stretch; at < end; at++) peak = Math.max(peak, Math.abs(samples[at] ?? 0))
    return peak
  })
}
